/*
 * Shows the detected region and the steps for verifying on the web, with a button that starts it.
 * The card makes no service call: a press goes to onVerify, and the caller reports back through
 * busy and error.
 */
import { useTranslation } from '../../../text';
import { Button, Card, CardBody, SectionHeading } from '../../../ui';
import type { DetectedRegion } from '../../auth/authService';
import { FormAlert } from '../../formMessages';

/**
 * Error is null when there is nothing to tell; any string, even an empty one, shows the alert.
 * Busy must return to false after a failure, or the button stays disabled and the attempt can't be
 * repeated.
 */
interface WebVerificationCardProps {
  region: DetectedRegion;
  busy: boolean;
  error: string | null;
  onVerify: () => void;
}

/** Sends people to the web site, which verifies their region and age. */
export function WebVerificationCard({ region, busy, error, onVerify }: WebVerificationCardProps) {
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
