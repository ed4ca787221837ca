/*
 * Closes the account after a reason, a typed email address and a ticked consent. The button waits
 * for reason and consent; the address is compared at submit with that of the current session. If
 * the service accepts the withdrawal, the person is sent to the login page, and otherwise the form
 * stays with a message.
 */
import { type FormEvent, useState } from 'react';
import { navigateTo } from '../../../core/routes/navigateTo';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Button, FieldFrame, failureText, StringSelectBox, TextInput } from '../../../ui';
import { FormAlert } from '../../formMessages';
import { WITHDRAWAL_REASONS } from '../../withdrawalReasons';
import { FormPanel } from '../FormPanel';

export function WithdrawalPage() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const openAccount = NavigationStore((state) => state.openAccount);
  // The empty string means that no reason was chosen yet; both the button and submit test for it.
  const [reason, setReason] = useState('');
  const [email, setEmail] = useState('');
  const [consent, setConsent] = useState(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Submit checks for itself what the button shows, and busy keeps a second submit from starting
    // another withdrawal.
    if (!reason || !consent || busy) return;
    setBusy(true);
    setError(null);
    try {
      const session = await auth.getSession();
      // Spaces around the typed address are dropped, but upper and lower case must match the
      // session's. A session without an address stops here too. This return still passes through
      // finally, which frees the form.
      if (!session?.email || email.trim() !== session.email) return setError(t('account.withdrawEmailMismatch'));
      await auth.withdraw(reason);
      // Without the way back here, where the next person to sign in would find their own account's end.
      const { route } = NavigationStore.getState();
      // The route is read from the store after the wait, not taken from the render, because the
      // person may have opened another page meanwhile; then they are left there.
      if (route.name === 'account' && route.tab === 'withdrawal') navigateTo('/auth/login', true);
    } catch (failure) {
      setError(failureText(failure, t('account.withdrawFailed')));
    } finally {
      setBusy(false);
    }
  };

  return (
    <form noValidate className="max-w-xl" onSubmit={(event) => void submit(event)}>
      <FormPanel title={t('account.withdraw')}>
        <p className="text-danger">{t('account.withdrawWarning')}</p>
        <FieldFrame flat id="withdraw-reason" label={t('account.withdrawReason')}>
          <StringSelectBox
            id="withdraw-reason"
            ariaLabel={t('account.withdrawReason')}
            placeholder={t('account.selectReason')}
            value={reason}
            options={WITHDRAWAL_REASONS.map((code) => ({ value: code, label: t(`account.withdrawReasons.${code}`) }))}
            onChange={setReason}
          />
        </FieldFrame>
        <TextInput
          type="email"
          aria-label={t('account.confirmEmail')}
          placeholder={t('account.confirmEmail')}
          autoComplete="off"
          value={email}
          onChange={({ target }) => setEmail(target.value)}
        />
        <label className="flex items-center gap-2">
          <input type="checkbox" checked={consent} onChange={({ target }) => setConsent(target.checked)} />
          {t('account.withdrawConsent')}
        </label>
        {error !== null && <FormAlert>{error}</FormAlert>}
        <div className="flex justify-end gap-2">
          <Button variant="ghost" onClick={() => openAccount('settings')}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" variant="danger" busy={busy} disabled={!consent || reason === ''}>
            {t('account.withdraw')}
          </Button>
        </div>
      </FormPanel>
    </form>
  );
}
