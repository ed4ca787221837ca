import {
  AudioLines,
  ChevronRight,
  File,
  FileArchive,
  FileBraces,
  FileCode,
  FileCog,
  FileText,
  Film,
  Folder,
  FolderOpen,
  Image,
  type LucideIcon,
} from 'lucide-react';
import { type CSSProperties, memo, type ReactNode, useRef } from 'react';
import { usePartInSight } from '../../ui';
import type { ExplorerNode } from '../model/explorerNode';
import type { ExplorerRow } from './explorerRows';
import { classifyFileKind, type FileKind } from './fileKinds';

/** In pixels, with the gap to the next. */
export const ROW_HEIGHT = 27;

const KIND_ICONS: Record<FileKind, LucideIcon> = {
  code: FileCode,
  data: FileBraces,
  text: FileText,
  image: Image,
  audio: AudioLines,
  video: Film,
  archive: FileArchive,
  config: FileCog,
  file: File,
};

interface RowLook {
  /** The one row in the tab order. */
  isStop: boolean;
  isSelected: boolean;
  isDropTarget: boolean;
  /** A folder that shows what it holds. */
  isOpen: boolean;
  /** The folder that new entries go into, or the file in the editor. */
  isCurrent: boolean;
}

interface TreeRowProps extends RowLook {
  node: ExplorerNode;
  depth: number;
  index: number;
}

const rowStyle = (index: number, depth: number) =>
  ({ transform: `translateY(${index * ROW_HEIGHT}px)`, '--depth': depth }) as CSSProperties;

const TreeRow = memo(function TreeRow({ node, depth, index, isOpen, isCurrent, ...look }: TreeRowProps) {
  const isFolder = node.kind === 'folder';
  const Icon = isFolder ? (isOpen ? FolderOpen : Folder) : KIND_ICONS[classifyFileKind(node.name)];
  return (
    <button
      type="button"
      draggable
      tabIndex={look.isStop ? 0 : -1}
      aria-pressed={look.isSelected}
      aria-expanded={isFolder ? isOpen : undefined}
      aria-current={isCurrent || undefined}
      // In a narrow panel the name is cut off.
      title={node.name}
      data-node-id={node.id}
      data-kind={node.kind}
      data-drop-target={look.isDropTarget || undefined}
      className="explorer__row"
      style={rowStyle(index, depth)}
    >
      {isFolder && <ChevronRight aria-hidden className="explorer__turn" />}
      <Icon aria-hidden />
      <span className="truncate">{node.name}</span>
    </button>
  );
});

/** A field in the place of a row, or between two. */
export interface RowEditor {
  index: number;
  depth: number;
  /** The row that it stands for; without one the rows below make room. */
  replaces?: string;
  content: ReactNode;
}

interface ExplorerTreeRowsProps {
  rows: readonly ExplorerRow[];
  editor: RowEditor | null;
  /** Rendered also when it is out of sight, so that the focus is never lost. */
  focusedId: string;
  lookOf(node: ExplorerNode): RowLook;
}

/** A virtual list: renders only the rows in sight. */
export function ExplorerTreeRows({ rows, editor, focusedId, lookOf }: ExplorerTreeRowsProps) {
  const list = useRef<HTMLDivElement>(null);
  const { from, to } = usePartInSight(list);
  const first = Math.max(0, Math.floor(from / ROW_HEIGHT));
  const end = Math.ceil(to / ROW_HEIGHT);
  const focusedIndex = rows.findIndex(({ node }) => node.id === focusedId);
  const places = Array.from({ length: end - first }, (_, offset) => first + offset);
  if (focusedIndex >= end) places.push(focusedIndex);
  else if (focusedIndex >= 0 && focusedIndex < first) places.unshift(focusedIndex);
  const isBetween = editor !== null && editor.replaces === undefined;

  return (
    <div ref={list} className="explorer__rows" style={{ height: (rows.length + (isBetween ? 1 : 0)) * ROW_HEIGHT }}>
      {places.map((place) => {
        const row = rows[place];
        if (!row || row.node.id === editor?.replaces) return null;
        const index = isBetween && place >= editor.index ? place + 1 : place;
        return <TreeRow key={row.node.id} node={row.node} depth={row.depth} index={index} {...lookOf(row.node)} />;
      })}
      {editor && (
        <div className="explorer__row" data-kind="editor" style={rowStyle(editor.index, editor.depth)}>
          {editor.content}
        </div>
      )}
    </div>
  );
}
