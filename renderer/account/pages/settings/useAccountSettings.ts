/*
 * Reads the profile and the notification choices, keeps them as editable drafts and offers the
 * actions that store them. Name, preferences, picture and email code all go through run, which
 * drops a call while another is busy, clears the old feedback and turns a thrown error into a
 * message. Each action then sets the state that its success changes.
 */
import { useEffect, useState } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { failureText } from '../../../ui';
import type { AccountProfile } from '../../auth/member';

/**
 * 10 * 1024 * 1024 is 10,485,760 bytes; a file of exactly that size is still accepted.
 */
const MAX_IMAGE_BYTES = 10 * 1024 * 1024;
const EMAIL_CODE_COOLDOWN_MS = 180_000;

type FeedbackSection = 'profile' | 'notifications';

/** The settings being edited, and the actions that store them. One action runs at a time. */
export function useAccountSettings() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const [loadAttempt, setLoadAttempt] = useState(0);
  const [loaded, setLoaded] = useState(false);
  const [loadFailed, setLoadFailed] = useState(false);
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  const [displayName, setDisplayName] = useState('');
  const [newsletter, setNewsletter] = useState(false);
  const [announcements, setAnnouncements] = useState(false);
  const [emailCode, setEmailCode] = useState('');
  const [emailCodeSent, setEmailCodeSent] = useState(false);
  const [busy, setBusy] = useState(false);
  const [saved, setSaved] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [feedbackSection, setFeedbackSection] = useState<FeedbackSection>('profile');
  const cooldown = useCooldown();
  const email = profile?.email ?? '';

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; a retry reads again.
  useEffect(() => {
    // Set when a retry or unmount ends this read, so a late answer can't overwrite newer state.
    let superseded = false;
    const load = async () => {
      setLoadFailed(false);
      try {
        const [account, notifications] = await Promise.all([
          auth.getAccountProfile(),
          auth.getNotificationPreferences(),
        ]);
        if (superseded) return;
        if (!account) return setLoadFailed(true);
        setProfile(account);
        setDisplayName(account.displayName);
        setNewsletter(notifications.newsletter);
        setAnnouncements(notifications.announcements);
        // Comes after the drafts are filled, since the page shows its fields as soon as this is
        // true.
        setLoaded(true);
      } catch {
        if (!superseded) setLoadFailed(true);
      }
    };
    void load();
    return () => {
      superseded = true;
    };
  }, [loadAttempt]);

  const showIn = (section: FeedbackSection, message: string | null) => {
    setFeedbackSection(section);
    setSaved(false);
    setError(message);
  };

  const run = async (section: FeedbackSection, failure: string, action: () => Promise<void>) => {
    // Before loading ends the drafts are still blank defaults, and storing them would replace real
    // values.
    if (!loaded || busy) return;
    showIn(section, null);
    setBusy(true);
    try {
      await action();
    } catch (reason) {
      setError(failureText(reason, failure));
    } finally {
      setBusy(false);
    }
  };

  return {
    loaded,
    loadFailed,
    // Changing the number is what makes the effect read again.
    retryLoad: () => setLoadAttempt((attempt) => attempt + 1),
    profile,
    displayName,
    setDisplayName,
    email,
    newsletter,
    setNewsletter,
    announcements,
    setAnnouncements,
    busy,
    saved,
    feedbackSection,
    error,
    emailCode,
    setEmailCode,
    emailCodeSent,
    emailCodeCooldown: cooldown.seconds,

    saveName: () =>
      run('profile', t('account.saveFailed'), async () => {
        setProfile(await auth.updateDisplayName(displayName));
        setSaved(true);
      }),

    savePreferences: () =>
      run('notifications', t('account.saveFailed'), async () => {
        await auth.updateNotificationPreferences({ newsletter, announcements });
        setSaved(true);
      }),

    uploadAvatar: async (file: File | undefined) => {
      if (!file || !loaded || busy) return;
      // Refused before run, so nothing is sent and busy stays false.
      if (!file.type.startsWith('image/') || file.size > MAX_IMAGE_BYTES) {
        return showIn('profile', t('account.invalidProfileImage'));
      }
      await run('profile', t('account.saveFailed'), async () => {
        setProfile(await auth.updateProfileImage(file));
        setSaved(true);
      });
    },

    sendEmailCode: () =>
      run('profile', t('account.emailCodeFailed'), async () => {
        await auth.sendEmailCode(email);
        setEmailCodeSent(true);
        // Starts only after the service accepted the request; a failed send can be repeated at
        // once.
        cooldown.start(EMAIL_CODE_COOLDOWN_MS);
      }),

    verifyEmailCode: () =>
      run('profile', t('account.emailVerifyFailed'), async () => {
        await auth.verifyEmailCode(email, emailCode);
        // Marks the profile at hand as verified without reading it again, and keeps null as null.
        setProfile((current) => current && { ...current, emailVerified: true });
        setEmailCodeSent(false);
        setSaved(true);
      }),
  };
}

/** Counts the seconds down to a point in time, by the clock: a window in the background ticks late. */
function useCooldown() {
  const [deadline, setDeadline] = useState(0);
  const [seconds, setSeconds] = useState(0);

  useEffect(() => {
    if (deadline === 0) return;
    const timer = setInterval(() => {
      // Rounded up, so 0 appears only when the time is over: 1,200 ms left shows 2. A tick ten
      // seconds late still gives the right number.
      const left = Math.max(0, Math.ceil((deadline - Date.now()) / 1000));
      setSeconds(left);
      if (left === 0) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [deadline]);

  return {
    seconds,
    start: (duration: number) => {
      setDeadline(Date.now() + duration);
      // Shows 180 for 180,000 ms at once, instead of waiting a second for the first tick.
      setSeconds(duration / 1000);
    },
  };
}
