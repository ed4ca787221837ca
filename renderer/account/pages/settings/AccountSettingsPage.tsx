/*
 * Shows the account settings and lets people change them: name, picture and email in one panel,
 * notifications in another, and buttons that lead to the password and withdrawal pages. The page
 * calls useAccountSettings once and passes the whole result down, so the panels share one draft,
 * one busy flag and one feedback slot. It shows a skeleton until the first read ends, or a failure
 * with a retry, and the panels after that. An edit changes only the hook's state until a save
 * action sends it, and Feedback then shows the result in the panel that started the action.
 */
import type { ReactNode } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { formatDuration, useTranslation } from '../../../text';
import {
  Avatar,
  Button,
  ControlRow,
  FailureState,
  InputField,
  isSubmitEnter,
  Panel,
  Skeleton,
  SkeletonStatus,
  SuccessText,
  TextInput,
  ToggleSwitch,
} from '../../../ui';
import { FormAlert, FormDone } from '../../formMessages';
import { FormPanel } from '../FormPanel';
import { useAccountSettings } from './useAccountSettings';

/**
 * Taken from the hook's return value, so a field added or renamed there reaches the panels' types
 * without a second declaration.
 */
type Settings = ReturnType<typeof useAccountSettings>;

export function AccountSettingsPage() {
  const { t } = useTranslation();
  const openAccount = NavigationStore((state) => state.openAccount);
  // Call the hook here and nowhere below: a second call would read the account again and hold
  // drafts of its own, and the panels would no longer block each other through busy.
  const settings = useAccountSettings();

  // Once loaded is true the hook doesn't set it back, so a later failed save leaves the panels and
  // their drafts on screen and is told by Feedback instead.
  if (!settings.loaded) {
    // A retry clears loadFailed before it reads, so the failure gives way to this skeleton again
    // while the new attempt runs.
    if (!settings.loadFailed) return <AccountSettingsSkeleton message={t('common.loading')} />;
    return (
      <FailureState
        message={t('account.profileLoadFailed')}
        retryLabel={t('common.retryMetadata')}
        onRetry={settings.retryLoad}
      />
    );
  }
  return (
    <SettingsColumns
      profile={<ProfilePanel settings={settings} />}
      others={
        <>
          <NotificationsPanel settings={settings} />
          <FormPanel title={t('account.security')}>
            <SettingsRow label={t('account.changePassword')} hint={t('account.changePasswordHint')}>
              <Button size="sm" variant="subtle" onClick={() => openAccount('password')}>
                {t('account.change')}
              </Button>
            </SettingsRow>
          </FormPanel>
          <section className="quorvel-panel quorvel-form-stack border-danger/35">
            <h2 className="quorvel-section-title text-danger">{t('account.withdraw')}</h2>
            <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-3">
              <p className="text-muted">{t('account.withdrawSettingsHint')}</p>
              <Button size="sm" variant="danger" onClick={() => openAccount('withdrawal')}>
                {t('account.withdraw')}
              </Button>
            </div>
          </section>
        </>
      }
    />
  );
}

/**
 * Name, picture and email share the 'profile' section, so their results appear in the one Feedback
 * at the bottom, and the save button shows itself busy for each of these actions. The address is
 * read-only; what can be done with it is to prove it by code. That runs in steps: send a code,
 * wait out the cooldown before another, type the code and confirm. Once the profile says
 * emailVerified, the send button and countdown give way to the verified text.
 */
function ProfilePanel({ settings }: { settings: Settings }) {
  const { t } = useTranslation();
  const { profile, busy, email, emailCode, emailCodeCooldown } = settings;
  return (
    <FormPanel title={t('account.profileSection')}>
      <div className="flex items-center gap-4">
        <Avatar src={profile?.avatarUrl} name={profile?.displayName ?? ''} className="size-14" size={56} />
        <label className="rounded-sm font-semibold text-accent-strong outline-offset-2 hover:underline has-disabled:opacity-45 has-focus-visible:outline-2">
          {t('account.changeProfileImage')}
          <input
            type="file"
            accept="image/*"
            className="sr-only"
            disabled={busy}
            onChange={({ target }) => {
              // The file has to be taken from the list before the value is cleared below, as
              // clearing empties the list. Closing the chooser without a choice can give
              // undefined, which uploadAvatar ignores.
              void settings.uploadAvatar(target.files?.[0]);
              // The same file can be chosen again after a failure.
              target.value = '';
            }}
          />
        </label>
      </div>
      <ControlRow>
        <InputField
          id="account-display-name"
          label={t('account.displayName')}
          value={settings.displayName}
          onChange={({ target }) => settings.setDisplayName(target.value)}
          onKeyDown={(event) => {
            // Enter doesn't pass through the button, so its disabled state doesn't help here; the
            // hook's own busy check drops a second save.
            if (isSubmitEnter(event)) void settings.saveName();
          }}
        />
        <Button
          size="sm"
          variant="subtle"
          className="h-control"
          busy={busy && settings.feedbackSection === 'profile'}
          disabled={busy}
          onClick={() => void settings.saveName()}
        >
          {t('common.save')}
        </Button>
      </ControlRow>
      <div className="flex flex-col gap-2">
        <ControlRow>
          <InputField id="account-email" label={t('account.email')} value={email} readOnly readOnlyStyle />
          {!profile?.emailVerified && (
            <Button
              size="sm"
              variant="subtle"
              className="h-control"
              disabled={busy || email === '' || emailCodeCooldown > 0}
              onClick={() => void settings.sendEmailCode()}
            >
              {t('account.sendEmailCode')}
            </Button>
          )}
        </ControlRow>
        {profile?.emailVerified && <SuccessText>{t('account.verified')}</SuccessText>}
        {emailCodeCooldown > 0 && !profile?.emailVerified && (
          <p role="status" aria-live="off" className="text-caption text-subtle tabular-nums">
            {formatDuration(emailCodeCooldown)}
          </p>
        )}
        {settings.emailCodeSent && (
          <ControlRow>
            <TextInput
              aria-label={t('account.emailCode')}
              placeholder={t('account.emailCode')}
              autoComplete="one-time-code"
              value={emailCode}
              onChange={({ target }) => settings.setEmailCode(target.value)}
              onKeyDown={(event) => {
                // The blank check is repeated from the button because Enter goes around it: a code
                // of three spaces trims to '' and isn't sent.
                if (isSubmitEnter(event) && emailCode.trim() !== '') void settings.verifyEmailCode();
              }}
            />
            <Button disabled={busy || emailCode.trim() === ''} onClick={() => void settings.verifyEmailCode()}>
              {t('common.confirm')}
            </Button>
          </ControlRow>
        )}
      </div>
      <Feedback settings={settings} section="profile" />
    </FormPanel>
  );
}

/**
 * The toggles change the draft alone. Both values go out together when the button is pressed, so
 * leaving the page before that drops the changes.
 */
function NotificationsPanel({ settings }: { settings: Settings }) {
  const { t } = useTranslation();
  const { newsletter, announcements, busy } = settings;
  return (
    <FormPanel title={t('account.notifications')}>
      <NotificationToggle
        label={t('account.emailNewsletter')}
        on={newsletter}
        onToggle={() => settings.setNewsletter(!newsletter)}
      />
      <NotificationToggle
        label={t('account.productAnnouncements')}
        on={announcements}
        onToggle={() => settings.setAnnouncements(!announcements)}
      />
      <Button
        className="self-end"
        busy={busy && settings.feedbackSection === 'notifications'}
        disabled={busy}
        onClick={() => void settings.savePreferences()}
      >
        {t('account.saveNotifications')}
      </Button>
      <Feedback settings={settings} section="notifications" />
    </FormPanel>
  );
}

/** How the last action ended, in the panel where it was started. */
function Feedback({ settings, section }: { settings: Settings; section: Settings['feedbackSection'] }) {
  const { t } = useTranslation();
  // The hook remembers just the last section used, so starting a save in one panel removes the
  // message that was still showing in the other.
  if (settings.feedbackSection !== section) return null;
  return (
    <>
      {settings.error !== null && <FormAlert>{settings.error}</FormAlert>}
      {settings.saved && <FormDone>{t('common.saved')}</FormDone>}
    </>
  );
}

/** The shape of the settings while they are read; `message` is for those who can't see it. */
function AccountSettingsSkeleton({ message }: { message: string }) {
  // One element placed three times, for the three panels in the second column: notifications,
  // security and withdrawal. React allows this because an element only describes what to draw.
  const small = (
    <Panel>
      <Skeleton className="h-5 w-28" />
      <Skeleton className="mt-4 h-10" />
    </Panel>
  );
  // Uses the same SettingsColumns as the loaded page, so the columns stay where they are when the
  // real panels replace the blocks.
  return (
    <SkeletonStatus label={message}>
      <SettingsColumns
        profile={
          <Panel>
            <Skeleton className="h-5 w-24" />
            <Skeleton className="mt-4 size-14 rounded-full" />
            <Skeleton className="mt-6 h-10" />
            <Skeleton className="mt-6 h-10" />
          </Panel>
        }
        others={
          <>
            {small}
            {small}
            {small}
          </>
        }
      />
    </SkeletonStatus>
  );
}

interface NotificationToggleProps {
  label: string;
  on: boolean;
  onToggle: () => void;
}

/**
 * Holds no state: the switch shows what the hook has, and onToggle must flip it there. The label
 * goes in twice, as the visible text of the row and as the name of the switch.
 */
function NotificationToggle({ label, on, onToggle }: NotificationToggleProps) {
  return (
    <SettingsRow label={label}>
      <ToggleSwitch checked={on} label={label} onChange={onToggle} />
    </SettingsRow>
  );
}

/** Sets the profile beside the smaller panels, and all of them below each other where there is no room. */
function SettingsColumns({ profile, others }: { profile: ReactNode; others: ReactNode }) {
  // The breakpoint measures this wrapper, not the window, so a narrow content area gets one column
  // even on a wide screen. The wrapper must stay outside the grid, since an element can't query
  // its own width.
  return (
    <div className="@container">
      <div className="grid items-start gap-4 @3xl:grid-cols-2">
        {profile}
        <div className="flex flex-col gap-4">{others}</div>
      </div>
    </div>
  );
}

interface SettingsRowProps {
  label: string;
  hint?: string;
  /** The control at the end of the row. */
  children: ReactNode;
}

/**
 * A missing or empty hint leaves out its paragraph. The control wraps below the text when both
 * don't fit on a line.
 */
function SettingsRow({ label, hint, children }: SettingsRowProps) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <div className="min-w-0">
        <p className="font-semibold">{label}</p>
        {hint && <p className="text-caption text-subtle">{hint}</p>}
      </div>
      {children}
    </div>
  );
}
