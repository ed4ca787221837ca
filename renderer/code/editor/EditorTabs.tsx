import { X } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { useTranslation, useUiText } from '../../text';
import { classNames, IconButton, matchesShortcut, useRovingFocus } from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import { EDITOR_TAB_DRAG } from '../model/dragTypes';
import { isFileDirty, type OpenFile } from '../model/openFile';
import type { EditorPaneProps } from './EditorPane';

type EditorTabsProps = Pick<
  EditorPaneProps,
  'openFiles' | 'activeFileId' | 'missingFileIds' | 'tabDiagnostics' | 'onSelectTab' | 'onCloseTab' | 'onReorder'
>;

export function EditorTabs(props: EditorTabsProps) {
  const { openFiles, activeFileId, onReorder } = props;
  const ui = useUiText();
  const strip = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(strip, { orientation: 'horizontal' });
  const prefix = useId();
  const tabId = (index: number) => `${prefix}-${index}`;
  const activeIndex = openFiles.findIndex(({ id }) => id === activeFileId);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab that opens may push the active one out of sight.
  useEffect(() => {
    strip.current?.querySelector('[data-active]')?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });
  }, [activeIndex, openFiles.length]);

  // After closing a tab by key the focus stays among the tabs: in the next text the same key would delete something.
  const closedByKey = useRef<{ id: string; index: number } | null>(null);
  useLayoutEffect(() => {
    const closed = closedByKey.current;
    if (!closed || openFiles.some(({ id }) => id === closed.id)) return;
    closedByKey.current = null;
    const tabs = [...(strip.current?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])];
    (tabs[closed.index] ?? tabs.at(-1))?.focus();
  }, [openFiles]);

  if (openFiles.length === 0) return null;
  return (
    <div ref={strip} className="quorvel-editor__tabs" {...roving}>
      {/* The tabs stand beside their close buttons, which aren't tabs. */}
      <div
        role="tablist"
        aria-label={ui('Open files')}
        aria-owns={openFiles.map((_, index) => tabId(index)).join(' ')}
      />
      {openFiles.map((file, index) => (
        <EditorTab
          key={file.id}
          {...props}
          file={file}
          tabId={tabId(index)}
          onClose={(byKey) => {
            closedByKey.current = byKey ? { id: file.id, index } : null;
            props.onCloseTab(file.id);
          }}
          onMove={onReorder && ((id, to) => onReorder(movedTo(openFiles, id, to)))}
          index={index}
        />
      ))}
    </div>
  );
}

function movedTo(files: readonly OpenFile[], moved: string, index: number): string[] {
  const ids = files.map(({ id }) => id).filter((id) => id !== moved);
  return ids.toSpliced(index, 0, moved);
}

interface EditorTabProps extends EditorTabsProps {
  file: OpenFile;
  index: number;
  tabId: string;
  onClose(byKey: boolean): void;
  onMove?: (id: string, index: number) => void;
}

function EditorTab({ file, index, tabId, onClose, onMove, ...props }: EditorTabProps) {
  const { openFiles, activeFileId, missingFileIds, tabDiagnostics, onSelectTab } = props;
  const { t } = useTranslation();
  const ui = useUiText();
  const { id, name } = file;
  const isActive = id === activeFileId;
  const { errors, warnings } = tabDiagnostics(id);

  const dragging = onMove && {
    draggable: true,
    onDragStart: ({ dataTransfer }: DragEvent) => {
      dataTransfer.setData(EDITOR_TAB_DRAG, id);
      dataTransfer.effectAllowed = 'move';
    },
    onDragOver: (event: DragEvent) => {
      if (event.dataTransfer.types.includes(EDITOR_TAB_DRAG)) event.preventDefault();
    },
    onDrop: (event: DragEvent) => {
      if (!event.dataTransfer.types.includes(EDITOR_TAB_DRAG)) return;
      event.preventDefault();
      const dragged = event.dataTransfer.getData(EDITOR_TAB_DRAG);
      const from = openFiles.findIndex((open) => open.id === dragged);
      // It lands just before this tab.
      if (from >= 0 && from !== index) onMove(dragged, from < index ? index - 1 : index);
    },
  };

  const press = (event: KeyboardEvent) => {
    const { closeTab, moveTabBack, moveTabOn } = codeShortcuts;
    const step = matchesShortcut(event, moveTabBack) ? -1 : matchesShortcut(event, moveTabOn) ? 1 : 0;
    if (matchesShortcut(event, closeTab)) onClose(true);
    else if (step && onMove && openFiles[index + step]) onMove(id, index + step);
    else return;
    event.preventDefault();
  };

  return (
    <div
      role="presentation"
      className="quorvel-editor__tab"
      data-active={isActive || undefined}
      onAuxClick={({ button }) => button === 1 && onClose(false)}
      {...dragging}
    >
      <button
        id={tabId}
        type="button"
        role="tab"
        aria-selected={isActive}
        title={id}
        onClick={() => onSelectTab(id)}
        onKeyDown={press}
      >
        {isFileDirty(file) && <Dot tone="unsaved" label={t('code.unsavedChangesTitle')} />}
        {errors > 0 ? (
          <Dot tone="error" label={t('code.sevError')} />
        ) : (
          warnings > 0 && <Dot tone="warning" label={t('code.sevWarning')} />
        )}
        <span className={classNames('min-w-0 overflow-hidden text-ellipsis', isFileDirty(file) && 'pr-0.5 italic')}>
          {name}
        </span>
        {missingFileIds.has(id) && <span className="text-danger"> ({t('code.explorerMissing')})</span>}
      </button>
      <IconButton
        label={`${ui('Close')} ${name}`}
        icon={<X aria-hidden />}
        size="sm"
        // One stop for the keyboard: Delete closes the other tabs.
        data-roving="off"
        tabIndex={isActive ? 0 : -1}
        // A click by Enter or Space has the detail 0.
        onClick={({ detail }) => onClose(detail === 0)}
      />
    </div>
  );
}

function Dot({ tone, label }: { tone: string; label: string }) {
  return <span role="img" aria-label={label} title={label} className="quorvel-editor__dot" data-tone={tone} />;
}
