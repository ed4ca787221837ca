import { useUiLanguage, useUiText } from '../../text';
import { classNames } from '../../ui';
import { keysOf } from '../commands/editorShortcuts';
import { spriteTools } from '../stage/spriteTools';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { localizeStatusMessage } from './localizeStatusMessage';

/** Such as "Save failed: …": people have looked elsewhere, and must not take it for done. */
const FAILURE = /^\w+ failed: /;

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
      <span role="status" className={classNames('truncate', FAILURE.test(message) ? 'text-danger' : 'text-ink')}>
        {localizeStatusMessage(message, text, language).replace('Ctrl+Z', keysOf('undo'))}
      </span>
      <span className="min-w-0 flex-1 truncate text-subtle">{text(spriteTools[tool].hint)}</span>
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
