import './documents.css';
import { useRef } from 'react';
import { MessageListSkeleton, useRovingFocus } from '../../ui';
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
        <nav ref={tabs} aria-label={labels.documents} className="quorvel-documents__tabs" {...roving}>
          {documents.map(({ id, name }) => (
            <button
              key={id}
              type="button"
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
        <div className="grid flex-1 content-center p-6 text-center text-muted">
          {loading ? <MessageListSkeleton label={labels.loading} /> : labels.empty}
        </div>
      )}
    </aside>
  );
}
