/*
 * Shows a finished verification as a list of facts: country, method, age and date. Just the
 * country name and the date come from the validation; the badges and the method are fixed texts,
 * so the caller must have a validation before rendering this.
 */
import { formatDate, useTranslation, useUiLanguage } from '../../../text';
import { Badge, Card, CardBody, SectionHeading } from '../../../ui';
import type { RegionValidation } from '../../auth/authService';
import { FactList } from '../FactList';

/**
 * The long month gives January where the short form gives Jan; the order of the parts follows the
 * language passed in.
 */
const formatLongDate = (date: string, language: string) =>
  formatDate(date, { year: 'numeric', month: 'long', day: 'numeric' }, language);

/** The region and age that were verified on the web site. */
export function VerifiedRegionCard({ validation }: { validation: RegionValidation }) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  return (
    <Card className="max-w-2xl">
      <CardBody className="flex flex-col gap-4">
        <SectionHeading
          title={t('account.verificationStatus')}
          action={<Badge tone="success">{t('account.verified')}</Badge>}
        />
        <FactList
          items={[
            { label: t('account.countryRegion'), value: validation.countryName },
            { label: t('account.detectionMethod'), value: t('account.ipBasedRegion') },
            { label: t('account.ageVerification'), value: <Badge tone="success">{t('account.verified18')}</Badge> },
            { label: t('account.verifiedOn'), value: formatLongDate(validation.verifiedAt, language) },
          ]}
        />
        <p className="text-label text-subtle">{t('account.verifiedNote')}</p>
      </CardBody>
    </Card>
  );
}
