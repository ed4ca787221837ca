import { useRef, useState } from 'react';
import { useUiText } from '../../text';
import { usesMouse } from '../../ui';
import { SpriteEditorStore } from '../state/spriteEditorStore';

interface FrameDurationEditorProps {
  /** The frames that an edit applies to. */
  indices: readonly number[];
  valueMs: number;
  /** Whether Tab stops here: only in the focused frame, or a long strip would have hundreds of stops. */
  isStop: boolean;
}

export function FrameDurationEditor({ indices, valueMs, isStop }: FrameDurationEditorProps) {
  const text = useUiText();
  const [editing, setEditing] = useState(false);
  /** Leaving the field after Escape must not take over what was typed. */
  const givenUp = useRef(false);
  /** By keyboard, Enter and Escape return the focus from the field to the button. */
  const endedByKey = useRef(false);
  const label = text('Frame duration — double-click to edit (applies to all selected frames)');

  const edit = () => {
    givenUp.current = false;
    endedByKey.current = false;
    setEditing(true);
  };
  if (!editing) {
    return (
      <button
        ref={(button) => {
          if (endedByKey.current) button?.focus();
          endedByKey.current = false;
        }}
        type="button"
        data-roving="off"
        tabIndex={isStop ? 0 : -1}
        title={label}
        className="sprite-frame__duration"
        onDoubleClick={edit}
        // A click by keyboard has a `detail` of 0. The selection of frames stays.
        onClick={(event) => {
          if (event.detail > 0) return;
          event.stopPropagation();
          edit();
        }}
      >
        {valueMs}ms
      </button>
    );
  }
  const commit = (typed: string) => {
    const duration = Number.parseInt(typed, 10);
    const { project, setFrameDuration } = SpriteEditorStore.getState();
    const isNew = indices.some((index) => project?.frames[index]?.durationMs !== duration);
    if (!givenUp.current && !Number.isNaN(duration) && isNew) setFrameDuration(indices, duration);
    givenUp.current = true;
    setEditing(false);
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: somebody has just asked for it.
      autoFocus
      aria-label={label}
      defaultValue={valueMs}
      className="sprite-frame__duration"
      onFocus={({ target }) => target.select()}
      onClick={(event) => event.stopPropagation()}
      onBlur={({ target }) => commit(target.value)}
      onKeyDown={(event) => {
        event.stopPropagation();
        const ends = event.key === 'Enter' || event.key === 'Escape';
        endedByKey.current = ends && !usesMouse();
        // Enter would press the button that takes the focus.
        if (ends) event.preventDefault();
        if (event.key === 'Enter') commit(event.currentTarget.value);
        else if (event.key === 'Escape') {
          givenUp.current = true;
          setEditing(false);
        }
      }}
    />
  );
}
