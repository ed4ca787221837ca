/*
 * Arranges a settings page: the title, a panel that explains the language setting beside a
 * control, and further content below. It keeps no state and looks up its texts in the language it
 * is given.
 */
import { Languages } from 'lucide-react';
import type { ReactNode } from 'react';
import { translateKey } from '../../../text';

interface SettingsPageLayoutProps {
  language: string;
  /**
   * Built by the caller, which thereby keeps the control's value, its saving state and its errors.
   */
  languageControl: ReactNode;
  children?: ReactNode;
}

/**
 * The section gets its accessible name from the heading through a fixed id, so the layout can
 * appear only once in a document.
 */
export function SettingsPageLayout({ language, languageControl, children }: SettingsPageLayoutProps) {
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
      {children}
    </div>
  );
}
