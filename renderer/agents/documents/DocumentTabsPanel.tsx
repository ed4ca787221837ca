import './documents.css';
import { Files } from 'lucide-react';
import { useRef } from 'react';
import { EmptyState, MessageListSkeleton, ScrollStrip, scrollSideways, useRovingFocus } from '../../ui';
import type { PlanningDocument } from '../planning/planningAgent';
import { DocumentViewer, type DocumentViewerProps } from './DocumentViewer';

interface DocumentTabsPanelProps extends Omit<DocumentViewerProps, 'document' | 'growing' | 'place'> {
  documents: readonly PlanningDocument[];
  activeDocumentId: string | null;
  /** The document that is being written. */
  writtenDocumentId: string | null;
  loading: boolean;
  onSelect: (id: string) => void;
}

/** The strip's choices as tabs above a page. */
const TAB =
  'h-full max-w-55 truncate rounded-none border-0 border-r bg-transparent leading-10 focus-visible:-outline-offset-2 ' +
  'aria-[current=page]:border-line-soft aria-[current=page]:bg-surface/45 aria-[current=page]:text-ink aria-[current=page]:shadow-[inset_0_2px_0_var(--color-accent)]';

/** The documents of a conversation, one tab each. */
export function DocumentTabsPanel({
  documents,
  activeDocumentId,
  writtenDocumentId,
  loading,
  onSelect,
  ...viewer
}: DocumentTabsPanelProps) {
  const tabs = useRef<HTMLElement>(null);
  const roving = useRovingFocus(tabs, { orientation: 'horizontal' });
  const place = useRef(0);
  const active = documents.find(({ id }) => id === activeDocumentId);
  const { labels } = viewer;
  return (
    <aside aria-label={labels.documents} className="quorvel-documents">
      {documents.length > 0 && (
        <nav
          ref={tabs}
          aria-label={labels.documents}
          className="quorvel-documents__tabs"
          {...roving}
          onWheel={(event) => scrollSideways((event.target as Element).closest('.quorvel-strip__row'), event)}
        >
          <ScrollStrip activeKey={activeDocumentId ?? ''} previousLabel={labels.previous} nextLabel={labels.next}>
            {documents.map(({ id, name }) => (
              <button
                key={id}
                type="button"
                className={TAB}
                title={name}
                aria-current={id === activeDocumentId ? 'page' : undefined}
                onClick={() => {
                  place.current = 0;
                  onSelect(id);
                }}
              >
                {name}
              </button>
            ))}
          </ScrollStrip>
        </nav>
      )}
      {active ? (
        <DocumentViewer
          key={`${active.id}:${active.version}`}
          document={active}
          growing={active.id === writtenDocumentId}
          place={place}
          {...viewer}
        />
      ) : (
        <div className="grid flex-1 content-center p-6">
          {loading ? (
            <MessageListSkeleton label={labels.loading} />
          ) : (
            <EmptyState layout="stage" icon={<Files />} description={labels.empty} />
          )}
        </div>
      )}
    </aside>
  );
}
