import type { RefObject } from 'react';
import { create } from 'zustand';
import { useUiText } from '../../text';
import { failureText } from '../../ui';
import { importApngFile } from '../codec/importAnimation';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { openSprite } from './openSprite';

/** How many files are being read or written: the top bar says so. */
export const FileWork = create(() => ({ running: 0 }));

/** What goes wrong is told in the status bar. */
export async function whileBusy(action: () => Promise<unknown>, describe: (error: unknown) => string): Promise<void> {
  const count = (change: number) => FileWork.setState(({ running }) => ({ running: running + change }));
  count(1);
  try {
    await action();
  } catch (error) {
    SpriteEditorStore.getState().setStatus(describe(error));
  } finally {
    count(-1);
  }
}

const importAnimation = (file: File) =>
  whileBusy(
    () =>
      openSprite((isStillCurrent) => {
        SpriteEditorStore.getState().setStatus(`Importing ${file.name}…`);
        return (SpriteEditorHostOptions.importFile ?? importApngFile)(file, isStillCurrent);
      }),
    (error) => `Import failed: ${failureText(error).replace(/\.$/, '')}. The file must be a PNG/APNG or GIF.`,
  );

interface FilePickerProps {
  input: RefObject<HTMLInputElement | null>;
  label: string;
  accept: string;
  onPick(file: File): void;
}

/** Opened by a click on its input. */
export function FilePicker({ input, label, accept, onPick }: FilePickerProps) {
  return (
    <input
      ref={input}
      type="file"
      hidden
      aria-label={label}
      accept={accept}
      onChange={({ target }) => {
        const file = target.files?.[0];
        // The same file can be chosen again.
        target.value = '';
        if (file) onPick(file);
      }}
    />
  );
}

/** Opens the chosen file in the editor. */
export function AnimationPicker({ input }: Pick<FilePickerProps, 'input'>) {
  const text = useUiText();
  return (
    <FilePicker
      input={input}
      label={text('Import animation…')}
      accept=".png,.apng,.gif,image/png,image/apng,image/gif"
      onPick={(file) => void importAnimation(file)}
    />
  );
}
