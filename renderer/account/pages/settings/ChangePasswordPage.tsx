/*
 * Lets a signed-in person replace their password, and returns to the settings when that worked.
 * The fields live in local state; submit checks them, calls the auth service and either leaves the
 * page or shows why it failed. The typed values stay after a failure, so they can be corrected.
 */
import { type FormEvent, useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useIsMounted } from '../../../core/useIsMounted';
import { useTranslation } from '../../../text';
import { Button, failureText, InputField } from '../../../ui';
import { FormAlert } from '../../formMessages';
import { passwordSchema } from '../../signIn/credentialRules';
import { FormPanel } from '../FormPanel';

export function ChangePasswordPage() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const openAccount = NavigationStore((state) => state.openAccount);
  const isMounted = useIsMounted();
  const [currentPassword, setCurrentPassword] = useState('');
  const [newPassword, setNewPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  // Checks come before busy is set, so a rejected form makes no request and leaves the button
  // usable.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Three conditions share one message: a current password was typed, both new entries are
    // identical, and the new one passes the schema. The button checks just the first, so the other
    // two show on submit.
    const isValid = currentPassword && confirmation === newPassword && passwordSchema.safeParse(newPassword).success;
    if (!isValid) return setError(t('auth.invalidPassword'));
    setError(null);
    setBusy(true);
    try {
      await auth.changePassword(currentPassword, newPassword);
      // Cancel stays usable during the request. Without this check, someone who had already gone
      // elsewhere would be pulled back to the settings when the answer came.
      if (isMounted()) openAccount('settings');
    } catch (reason) {
      setError(failureText(reason, t('auth.passwordChangeFailed')));
    } finally {
      setBusy(false);
    }
  };

  return (
    <form className="max-w-xl" onSubmit={(event) => void submit(event)}>
      <FormPanel title={t('account.changePassword')}>
        <InputField
          id="current-password"
          type="password"
          label={t('auth.currentPassword')}
          autoComplete="current-password"
          value={currentPassword}
          onChange={({ target }) => setCurrentPassword(target.value)}
        />
        <InputField
          id="new-password"
          type="password"
          label={t('auth.newPassword')}
          autoComplete="new-password"
          value={newPassword}
          onChange={({ target }) => setNewPassword(target.value)}
        />
        <InputField
          id="confirm-password"
          type="password"
          label={t('auth.confirmPassword')}
          autoComplete="new-password"
          value={confirmation}
          onChange={({ target }) => setConfirmation(target.value)}
        />
        {error !== null && <FormAlert>{error}</FormAlert>}
        <div className="flex justify-end gap-2">
          <Button variant="ghost" onClick={() => openAccount('settings')}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" busy={busy} disabled={currentPassword === ''}>
            {t('account.change')}
          </Button>
        </div>
      </FormPanel>
    </form>
  );
}
