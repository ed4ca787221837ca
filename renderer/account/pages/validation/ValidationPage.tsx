import { useEffect, useState } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { failureText } from '../../../ui';
import type { DetectedRegion, RegionValidation } from '../../auth/authService';
import { AccountTabs } from '../AccountTabs';
import { VerifiedRegionCard } from './VerifiedRegionCard';
import { WebVerificationCard } from './WebVerificationCard';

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
    Promise.all([auth.getValidation(), auth.getDetectedRegion()]).then(
      ([validation, region]) => !gone && setStatus({ validation, region }),
      () => !gone && setStatus({ validation: null, region: null }),
    );
    return () => {
      gone = true;
    };
  }, [auth]);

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
