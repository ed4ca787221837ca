import { useUiLanguage, useUiText } from '../../text';
import { keysOf } from '../commands/editorShortcuts';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore, type SpriteTool } from '../state/spriteEditorStore';
import { localizeStatusMessage } from './localizeStatusMessage';

const hints: Readonly<Record<SpriteTool, string>> = {
  brush: 'Drag to paint · [ ] size · Alt+click picks color',
  eraser: 'Drag to erase',
  eyedropper: 'Click to pick a color',
  marquee: 'Drag to select · V to move · Delete clears · Enter commits a floating selection',
  move: 'Drag selection to move pixels · drag empty canvas to offset the whole frame',
  pan: 'Drag to pan · or hold Space with any tool',
  pivot: 'Click / drag to place the pivot',
  socket: 'Click empty space to add a socket · drag a marker to move it',
  hitbox: 'Drag to draw a hitbox · drag an existing box to move it',
};

export function SpriteStatusBar() {
  const text = useUiText();
  const language = useUiLanguage();
  const message = SpriteEditorStore((state) => state.statusMessage);
  const tool = SpriteEditorStore((state) => state.tool);
  const count = SpriteEditorStore((state) => state.project?.frames.length);
  const currentIndex = SpriteEditorStore((state) => state.currentIndex);
  const selected = SpriteEditorStore((state) => state.selectedIndices.length);
  const dirty = SpriteEditorStore((state) => state.dirty);
  return (
    <footer className="sprite-status">
      <span role="status" className="truncate text-ink">
        {localizeStatusMessage(message, text, language).replace('Ctrl+Z', keysOf('undo'))}
      </span>
      <span className="min-w-0 flex-1 truncate text-subtle">{text(hints[tool])}</span>
      {count !== undefined && (
        <span className="flex-none tabular-nums">
          {text('Frame')} {currentIndex + 1}/{count}
          {selected > 1 && ` · ${selected} ${text('selected')}`}
        </span>
      )}
      {count !== undefined && SpriteEditorHostOptions.autosave && (
        <span className="flex-none">{text(dirty ? 'Saving draft…' : 'Draft saved locally')}</span>
      )}
    </footer>
  );
}
