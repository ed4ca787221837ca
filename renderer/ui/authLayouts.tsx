// The sign-in page: its frame, and the order of what stands in it.
import type { ReactNode } from 'react';
import { Image } from './Image';
import { sharedAssetPaths } from './sharedAssets';

interface AuthFrameProps {
  /** In place of the default artwork. */
  visual?: ReactNode;
  children?: ReactNode;
}

export function AuthFrame({ visual, children }: AuthFrameProps) {
  return (
    <section className="quorvel-auth">
      <div className="quorvel-auth__frame">
        <div className="quorvel-auth__visual" aria-hidden>
          {visual ?? (
            <Image src={sharedAssetPaths.astronaut} alt="" loading="eager" className="quorvel-auth__artwork" />
          )}
        </div>
        <div className="quorvel-auth__content">{children}</div>
      </div>
    </section>
  );
}

interface AuthFormLayoutProps {
  title: ReactNode;
  description: ReactNode;
  form: ReactNode;
  /** Links to the other forms. */
  navigation: ReactNode;
  /** Buttons of the other ways to sign in. */
  social: ReactNode;
  extension: ReactNode;
}

export function AuthFormLayout({ title, description, form, navigation, social, extension }: AuthFormLayoutProps) {
  return (
    <div className="quorvel-form-stack">
      <header className="mb-2 flex flex-col gap-1">
        <h1>{title}</h1>
        <p className="text-muted">{description}</p>
      </header>
      {form}
      <div className="flex flex-wrap items-center justify-center gap-3 text-label text-muted">{navigation}</div>
      <div className="flex flex-col gap-2 border-t border-line-soft pt-5">{social}</div>
      {extension}
    </div>
  );
}
