import { useQuery } from '@tanstack/react-query';
import { Download, Pencil, Trash2 } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useScopedGeneration } from '../../plugins/workspace-kit/useScopedGeneration';
import {
  BaseButton,
  Button,
  hasScrolledBack,
  IconButton,
  isSubmitEnter,
  MessageListSkeleton,
  TextInput,
  ToolbarSelect,
} from '../../ui';
import type { PlanningDocument, PlanningDocumentVersion } from '../planning/planningAgent';

const LONGEST_NAME = 255;
/** Within so many pixels of its end, the view follows the text as it grows. */
const NEAR_END = 48;

interface DocumentLabels {
  documents: string;
  /** For the buttons that move the row of tabs. */
  previous: string;
  next: string;
  empty: string;
  loading: string;
  version: string;
  current: string;
  rename: string;
  name: string;
  save: string;
  cancel: string;
  download: string;
  delete: string;
  failed: string;
  retry: string;
}

export interface DocumentViewerProps {
  document: PlanningDocument;
  /** More of its text is on its way. */
  growing?: boolean;
  /** How far it is scrolled. A version that takes the place of another begins where that one was read. */
  place: RefObject<number>;
  onLoadVersionMarkdown: (url: string) => Promise<string>;
  onRename: (id: string, version: number, name: string) => Promise<unknown>;
  onRequestDelete: (document: PlanningDocument) => void;
  onDownload: (document: PlanningDocument, version: PlanningDocumentVersion | undefined, text: string) => void;
  renderMarkdown: (text: string, growing: boolean) => ReactNode;
  renderSaveStatus?: (document: PlanningDocument, version: number) => ReactNode;
  labels: DocumentLabels;
}

/** One document, in any of its versions. */
export function DocumentViewer({
  document,
  growing = false,
  place,
  onLoadVersionMarkdown,
  onRename,
  onRequestDelete,
  onDownload,
  renderMarkdown,
  renderSaveStatus,
  labels,
}: DocumentViewerProps) {
  const { id, name, version: currentVersion, versions = [], markdown } = document;
  /** The service doesn't have it yet. */
  const isDraft = growing || document.versions?.length === 0;
  const [version, setVersion] = useState(currentVersion);
  const entry = versions.find((known) => known.version === version);
  const older = version === currentVersion ? undefined : entry;
  const loaded = useQuery({
    queryKey: ['gamePlanning', 'documentVersion', id, version, older?.downloadUrl],
    queryFn: () => onLoadVersionMarkdown(older!.downloadUrl),
    enabled: older !== undefined,
    retry: false,
  });
  const text = older ? loaded.data : markdown;

  const [draftName, setDraftName] = useState<string | null>(null);
  const wasRenaming = useRef(false);
  useLayoutEffect(() => {
    if (draftName !== null) wasRenaming.current = true;
  }, [draftName]);
  const renaming = useScopedGeneration<string, unknown>({
    scope: `${id}:${currentVersion}`,
    request: (newName) => onRename(id, currentVersion, newName),
    accepted: () => setDraftName(null),
  });
  const newName = draftName?.trim() ?? '';
  const canRename = newName !== '' && newName.length <= LONGEST_NAME && !renaming.isGenerating;
  const commit = () => {
    if (!canRename) return;
    if (newName === name) setDraftName(null);
    else renaming.generate(newName);
  };
  const onNameKey = (event: KeyboardEvent) => {
    if (isSubmitEnter(event)) {
      // Else the same key would press the button that gets the focus.
      event.preventDefault();
      commit();
    } else if (event.key === 'Escape' && !event.nativeEvent.isComposing && !renaming.isGenerating) setDraftName(null);
  };

  const isLoaded = text !== undefined;
  const scroller = useRef<HTMLDivElement>(null);
  const isAtEnd = useRef(true);
  /** Somebody has scrolled back while the text grew. */
  const isReading = useRef(false);
  useLayoutEffect(() => {
    if (!growing) return;
    return () => {
      // The text is complete, and is shown from its title on.
      if (isReading.current) return;
      place.current = 0;
      if (scroller.current) scroller.current.scrollTop = 0;
    };
  }, [growing, place]);
  useLayoutEffect(() => {
    if (isLoaded && scroller.current) scroller.current.scrollTop = place.current;
  }, [place, isLoaded]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every word that comes moves the end.
  useLayoutEffect(() => {
    if (growing && isAtEnd.current && scroller.current) scroller.current.scrollTop = scroller.current.scrollHeight;
  }, [growing, text]);

  const options = (versions.length > 0 ? versions : [{ version, isCurrent: true }]).map((known) => ({
    value: known.version,
    label: `v${known.version}${known.isCurrent ? ` (${labels.current})` : ''}`,
  }));

  return (
    <>
      <div className="flex flex-none items-center gap-2 py-3 pr-4 pl-6">
        {draftName === null ? (
          <b className="truncate">{name}</b>
        ) : (
          <TextInput
            size="sm"
            autoFocus
            aria-label={labels.name}
            maxLength={LONGEST_NAME}
            value={draftName}
            disabled={renaming.isGenerating}
            onChange={({ currentTarget }) => setDraftName(currentTarget.value)}
            onKeyDown={onNameKey}
          />
        )}
        {renderSaveStatus?.(document, version)}
        <div className="ml-auto flex flex-none items-center gap-1">
          {!isDraft && (
            <ToolbarSelect
              fitContent
              ariaLabel={labels.version}
              options={options}
              value={version}
              onChange={setVersion}
            />
          )}
          {draftName === null ? (
            <IconButton
              // It takes the place of the field, and the focus with it. Who has gone elsewhere stays there.
              ref={(button) => {
                if (!button || !wasRenaming.current) return;
                wasRenaming.current = false;
                if (button.ownerDocument.activeElement === button.ownerDocument.body) button.focus();
              }}
              label={labels.rename}
              icon={<Pencil aria-hidden />}
              disabled={isDraft}
              onClick={() => setDraftName(name)}
            />
          ) : (
            <>
              <Button size="sm" disabled={!canRename} onClick={commit}>
                {labels.save}
              </Button>
              <BaseButton size="sm" variant="ghost" disabled={renaming.isGenerating} onClick={() => setDraftName(null)}>
                {labels.cancel}
              </BaseButton>
            </>
          )}
          <IconButton
            label={labels.download}
            icon={<Download aria-hidden />}
            disabled={isDraft || text === undefined}
            onClick={() => onDownload(document, entry, text ?? '')}
          />
          <IconButton
            label={labels.delete}
            icon={<Trash2 aria-hidden />}
            disabled={isDraft || renaming.isGenerating}
            onClick={() => onRequestDelete(document)}
            className="text-danger"
          />
        </div>
      </div>
      {renaming.error && draftName !== null && (
        <p role="alert" className="flex-none px-6 pb-2 text-label text-danger">
          {labels.failed}
        </p>
      )}
      <div
        ref={scroller}
        className="quorvel-document"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by the keyboard.
        tabIndex={0}
        onScroll={({ currentTarget }) => {
          const { scrollHeight, clientHeight, scrollTop } = currentTarget;
          const isBack = hasScrolledBack(currentTarget, place.current);
          isAtEnd.current = !isBack && scrollHeight - clientHeight - scrollTop < NEAR_END;
          isReading.current ||= growing && isBack;
          // A version that is on its way has no place yet.
          if (isLoaded) place.current = scrollTop;
        }}
      >
        {entry?.changeSummary && (
          <p className="mb-4 text-caption text-subtle">
            v{version}: {entry.changeSummary}
          </p>
        )}
        {text !== undefined ? (
          renderMarkdown(text, growing)
        ) : loaded.isError && !loaded.isFetching ? (
          <div role="alert" className="flex flex-col items-start gap-3 text-danger">
            {labels.failed}
            <BaseButton size="sm" onClick={() => void loaded.refetch()}>
              {labels.retry}
            </BaseButton>
          </div>
        ) : (
          <MessageListSkeleton label={labels.loading} />
        )}
      </div>
    </>
  );
}
