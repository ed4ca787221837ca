import type { ReactNode } from 'react';
import { Image, sharedAssetPaths } from '../../ui';
import '../account.css';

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
