/*
 * Reads the catalogue of languages and lets the user choose one of them. A choice goes to the
 * account first if somebody is signed in, then to the interface and last to the app settings. If a
 * step fails, the interface returns to the former language, unless the session has changed
 * meanwhile. Until a catalogue is there the selector stays disabled, and a failure then brings a
 * retry button along with the message.
 */
import { Languages } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { z } from 'zod';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import {
  type LocaleCatalogItem,
  localeOptionsFromCatalog,
  parseLocaleCatalog,
  resolveLocaleCode,
  switchUiLanguage,
  translateKey,
  useTranslation,
  useUiLanguage,
} from '../../../text';
import { Button } from '../../../ui';
import { LanguageSelect } from './LanguageSelect';

const preferredLocaleReply = z.object({ preferredLocale: z.string() });

/** The choice of the interface's language, among those that the service offers now. */
export function SettingsScreen() {
  const { appSettings, apiClient, auth } = useServices();
  const { t } = useTranslation();
  const current = useUiLanguage();
  // Null means not read yet, which is different from an empty catalogue: the retry button and the
  // disabled selector depend on it.
  const [items, setItems] = useState<readonly LocaleCatalogItem[] | null>(null);
  const [saving, setSaving] = useState(false);
  // Shared by loading and saving, which therefore show the same message.
  const [failed, setFailed] = useState(false);
  // The number itself has no meaning; raising it makes the effect run again.
  const [loadAttempt, setLoadAttempt] = useState(0);
  const options = localeOptionsFromCatalog(items ?? []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt reads the catalogue again.
  useEffect(() => {
    // Set by the cleanup, so that the reply to an attempt that is over can't overwrite the outcome
    // of a newer one.
    let gone = false;
    const load = async () => {
      try {
        // The schema lets any reply through and leaves its reading to `parseLocaleCatalog`. An
        // error thrown there ends in the same catch as a failed request.
        const catalog = parseLocaleCatalog(await apiClient.get('/locales', z.unknown()));
        if (!gone) setItems(catalog);
      } catch {
        if (!gone) setFailed(true);
      }
    };
    void load();
    return () => {
      gone = true;
    };
  }, [apiClient, loadAttempt]);

  const change = async (value: string) => {
    const chosen = options.find((option) => option.value === value)?.value;
    // Ends before any state is touched when the value isn't offered, is already in use, or comes
    // during another save.
    if (!chosen || chosen === current || saving || !items) return;
    // Taken before the first await, so that the catch can tell whether the session is still the
    // one in which the choice was made.
    const { sessionEpoch } = SessionStore.getState();
    setFailed(false);
    setSaving(true);
    try {
      // The account comes first because it can refuse, and at this point there is nothing to undo
      // locally.
      if (await auth.isAuthenticated()) {
        // The options and the account may use different codes for one language: with `ko-KR` in
        // the catalogue, the option `ko` is sent as `ko-KR`.
        const preferredLocale = resolveLocaleCode(chosen, items);
        await apiClient.patch('/members/locale', { preferredLocale }, preferredLocaleReply);
      }
      // The switch precedes the storing, so a failure to store finds the interface already
      // changed; that is why the catch switches back to `current`.
      await switchUiLanguage(chosen);
      await appSettings.updatePreferences({ language: chosen });
    } catch {
      // Another account that signed in meanwhile has brought its own language.
      if (SessionStore.getState().sessionEpoch === sessionEpoch) await switchUiLanguage(current);
      setFailed(true);
    } finally {
      setSaving(false);
    }
  };

  return (
    <SettingsPageLayout
      language={current}
      languageControl={
        <div className="flex w-56 flex-none flex-col gap-2" aria-busy={saving}>
          <LanguageSelect
            label={t('settings.languageSection')}
            value={current}
            options={options}
            disabled={saving || !items}
            onChange={(value) => void change(value)}
          />
          {failed && (
            <p role="alert" className="text-caption text-danger">
              {t('settings.languageSaveFailed')}
            </p>
          )}
          {failed && !items && (
            <Button
              size="sm"
              variant="subtle"
              className="quorvel-hover-surface"
              onClick={() => {
                // Takes away the message and this button while the new attempt runs; they return
                // only if it fails too.
                setFailed(false);
                setLoadAttempt((attempt) => attempt + 1);
              }}
            >
              {t('common.retryMetadata')}
            </Button>
          )}
        </div>
      }
    />
  );
}

interface SettingsPageLayoutProps {
  language: string;
  /**
   * The text beside it claims a basis width of its own, so in a narrow panel this control wraps
   * below it.
   */
  languageControl: ReactNode;
}

function SettingsPageLayout({ language, languageControl }: SettingsPageLayoutProps) {
  return (
    <div className="quorvel-page-stack mx-auto w-full max-w-3xl">
      <h1>{translateKey('settings.title', language)}</h1>
      <section aria-labelledby="settings-language-title" className="quorvel-panel flex flex-wrap items-center gap-4">
        <div className="flex min-w-0 flex-1 basis-72 items-center gap-4">
          <span className="quorvel-icon-tile">
            <Languages aria-hidden />
          </span>
          <div className="min-w-0">
            <h2 id="settings-language-title" className="quorvel-section-title">
              {translateKey('settings.languageSection', language)}
            </h2>
            <p className="text-muted">{translateKey('settings.languageDescription', language)}</p>
          </div>
        </div>
        {languageControl}
      </section>
    </div>
  );
}
