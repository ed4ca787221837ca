import { MessagesSquare, Plus, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, EmptyState, IconButton, InfiniteScrollTrigger, SkeletonList } from '../../../ui';

interface ConversationItem {
  id: string;
  name: string;
  date: string;
  count: string;
  preview: string;
  status: ReactNode;
}

interface ConversationHistoryListProps {
  items: readonly ConversationItem[];
  activeId: string;
  loading: boolean;
  fetchingMore?: boolean;
  hasMore?: boolean;
  creating: boolean;
  error: string | null;
  labels: { title: string; newChat: string; empty: string; loading: string; active: string; delete: string };
  onNew: () => void;
  onSelect: (id: string) => void;
  onDelete?: (id: string) => void;
  onLoadMore?: () => void;
}

export function ConversationHistoryList({
  items,
  activeId,
  loading,
  fetchingMore = false,
  hasMore = false,
  creating,
  error,
  labels,
  onNew,
  onSelect,
  onDelete,
  onLoadMore,
}: ConversationHistoryListProps) {
  return (
    <aside aria-label={labels.title} className="flex h-full flex-col border-l border-line-soft bg-surface/45">
      <header className="flex flex-none flex-col gap-3 border-b border-line-soft p-4">
        <h3 className="flex items-center gap-2">
          <MessagesSquare aria-hidden className="size-4.5 text-accent-strong" />
          {labels.title}
        </h3>
        <Button variant="subtle" disabled={creating} onClick={onNew} className="w-full">
          <Plus aria-hidden />
          {labels.newChat}
        </Button>
        {error && (
          <p role="alert" className="text-label text-danger">
            {error}
          </p>
        )}
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-1 overflow-y-auto p-2">
        {items.length === 0 &&
          (loading ? (
            <div className="p-2">
              <SkeletonList label={labels.loading} />
            </div>
          ) : (
            <EmptyState layout="stage" icon={<MessagesSquare />} description={labels.empty} />
          ))}
        {items.map(({ id, name, date, count, preview, status }) => (
          <div key={id} className="relative flex-none">
            <button
              type="button"
              aria-current={id === activeId ? 'page' : undefined}
              onClick={() => onSelect(id)}
              className="flex w-full flex-col gap-1 rounded-xl px-3 py-2.5 text-left transition-colors hover:bg-ink/5 focus-visible:-outline-offset-2 aria-[current=page]:bg-accent-soft"
            >
              <span className="flex items-center justify-between gap-3">
                <b className="truncate">{name}</b>
                {status}
              </span>
              {preview && <span className="line-clamp-2 text-label text-muted">{preview}</span>}
              <span className="flex gap-3 text-caption text-subtle">
                <span className={id === activeId ? 'text-accent-strong' : undefined}>
                  {id === activeId ? labels.active : date}
                </span>
                <span>{count}</span>
              </span>
            </button>
            {onDelete && (
              <IconButton
                label={`${name} ${labels.delete}`}
                icon={<Trash2 aria-hidden />}
                size="sm"
                onClick={() => onDelete(id)}
                className="absolute right-2 bottom-2"
              />
            )}
          </div>
        ))}
        {onLoadMore && (
          <InfiniteScrollTrigger
            enabled={hasMore}
            loading={fetchingMore}
            progress={items.length}
            onLoadMore={onLoadMore}
          />
        )}
        {fetchingMore && (
          <p role="status" className="p-2 text-center text-label text-muted">
            {labels.loading}
          </p>
        )}
      </div>
    </aside>
  );
}
