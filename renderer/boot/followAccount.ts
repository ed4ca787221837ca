import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import { applyUiLanguage } from '../text';
import { systemLanguages } from './systemLanguages';

/** What a change of account means beyond the screens: they are built anew by themselves. */
export function followAccount(services: Pick<AppServices, 'auth' | 'appSettings' | 'billing'>): void {
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch === previous.sessionEpoch) return;
    services.billing?.changeAccount(next.accountId);
    void applyAccountLanguage(services, next.accountId, next.sessionEpoch);
  });
}

async function applyAccountLanguage(
  { auth, appSettings }: Pick<AppServices, 'auth' | 'appSettings'>,
  accountId: string | null,
  epoch: number,
): Promise<void> {
  const isCurrent = () => SessionStore.getState().sessionEpoch === epoch;
  try {
    const session = accountId === null ? null : await auth.getSession();
    if (isCurrent()) {
      await applyUiLanguage(appSettings, systemLanguages, { preferredLocale: session?.preferredLocale, isCurrent });
    }
  } catch {
    // The present language is the fallback.
  }
}
