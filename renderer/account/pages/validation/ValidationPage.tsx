/*
 * Shows whether the person's region and age are verified, and otherwise offers to verify them on
 * the web. On opening it reads the stored validation and the detected region together, and shows a
 * loading text until both are settled. A validation brings up the verified card; without one, a
 * detected region brings up the card whose button calls verify. The page holds busy and error for
 * that card.
 */
import { useEffect, useState } from 'react';
import { useServices } from '../../../core/services';
import { formatDate, useTranslation, useUiLanguage } from '../../../text';
import { Badge, Button, Card, CardBody, failureText, SectionHeading } from '../../../ui';
import type { DetectedRegion, RegionValidation } from '../../auth/authService';
import { FormAlert } from '../../formMessages';
import { AccountTabs } from '../AccountTabs';
import { FactList } from '../FactList';

/**
 * Null for the whole status means still reading; null in a field means that the service gave
 * nothing or the read failed.
 */
interface Status {
  validation: RegionValidation | null;
  region: DetectedRegion | null;
}

/** Whether region and age are verified, and the way to do it. */
export function ValidationPage() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const [status, setStatus] = useState<Status | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    let gone = false;
    // The two are set in one step, so the web card can't flash up before the validation is known.
    // If either read fails, both become null, which also ends the loading text. Neither handler
    // sets anything once the cleanup has run.
    Promise.all([auth.getValidation(), auth.getDetectedRegion()]).then(
      ([validation, region]) => !gone && setStatus({ validation, region }),
      () => !gone && setStatus({ validation: null, region: null }),
    );
    return () => {
      gone = true;
    };
  }, [auth]);

  // Busy lasts for the beginWebValidation call alone. Clearing the error first removes an old
  // message while the new attempt runs.
  const verify = async () => {
    setBusy(true);
    setError(null);
    try {
      await auth.beginWebValidation();
    } catch (reason) {
      setError(failureText(reason, t('account.openBrowserFailed')));
    } finally {
      setBusy(false);
    }
  };

  return (
    <AccountTabs tab="validation">
      {!status && <p className="text-muted">{t('account.loadingShort')}</p>}
      {status?.validation && <VerifiedRegionCard validation={status.validation} />}
      {status?.region && !status.validation && (
        <WebVerificationCard region={status.region} busy={busy} error={error} onVerify={() => void verify()} />
      )}
    </AccountTabs>
  );
}

/**
 * Spells the month out in the language given: January, not Jan.
 */
const formatLongDate = (date: string, language: string) =>
  formatDate(date, { year: 'numeric', month: 'long', day: 'numeric' }, language);

/** The region and age that were verified on the web site. */
function VerifiedRegionCard({ validation }: { validation: RegionValidation }) {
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

/**
 * The card keeps no state; busy and error belong to the page, which changes them around onVerify.
 */
interface WebVerificationCardProps {
  region: DetectedRegion;
  busy: boolean;
  error: string | null;
  onVerify: () => void;
}

/** Sends people to the web site, which verifies their region and age. */
function WebVerificationCard({ region, busy, error, onVerify }: WebVerificationCardProps) {
  const { t } = useTranslation();
  return (
    <Card className="max-w-2xl">
      <CardBody className="flex flex-col gap-4">
        <SectionHeading title={t('account.verifyOnWeb')} hint={t('account.verifyHint')} />
        <p className="text-muted">{t('account.verifyBody')}</p>
        <div className="rounded-xl border border-line-soft bg-background p-4">
          <p className="text-caption text-subtle">{t('account.detectedRegion')}</p>
          <p className="text-h2 font-bold">{region.countryName}</p>
          <p className="text-caption text-subtle">{t('account.basedOnIp', { code: region.countryCode })}</p>
        </div>
        <ol className="flex list-decimal flex-col gap-1.5 pl-5 text-muted">
          <li>{t('account.step1')}</li>
          <li>{t('account.step2')}</li>
          <li>{t('account.step3')}</li>
        </ol>
        {error !== null && <FormAlert>{error}</FormAlert>}
        <Button className="self-start" disabled={busy} onClick={onVerify}>
          {busy ? t('account.openingBrowser') : t('account.continueOnWeb')}
        </Button>
      </CardBody>
    </Card>
  );
}
