import type { ReactNode } from 'react';

interface MediaDetailLayoutProps {
  children: ReactNode;
  /** Beside the rest, or over it where there is too little room. */
  detail?: ReactNode;
  onClose(): void;
  closeLabel: string;
}

export function MediaDetailLayout({ children, detail, onClose, closeLabel }: MediaDetailLayoutProps) {
  return (
    <div className="quorvel-detail-layout">
      <div className="quorvel-detail-layout__columns">
        <div className="quorvel-detail-layout__main">{children}</div>
        {detail && (
          <>
            <button
              type="button"
              tabIndex={-1}
              aria-label={closeLabel}
              className="quorvel-detail-layout__shade"
              onClick={onClose}
            />
            <div className="quorvel-detail-layout__detail">{detail}</div>
          </>
        )}
      </div>
    </div>
  );
}
