import { useEffect, useRef, useState } from 'react';
import { type AppServices, useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import type { MediaHistoryEntry, MediaHistoryInputs, MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { resolveDropdownValues } from '../../inputs/inputValues';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { useSettledRestore } from '../../workspace-kit/useSettledRestore';
import { usablePicture } from '../pictures/referencePicture';

interface ReferenceSlot {
  fileName: string;
  /** Shows the file in the page. */
  previewUrl: string;
  file: File;
}

type References = readonly (ReferenceSlot | null)[];

interface Inputs {
  scopeKey: string;
  prompt: string;
  /** One for each slot that was ever filled; empty ones are null. */
  references: References;
  dropdownValues: Readonly<Record<string, string>>;
  transparentBackground: boolean;
  /** The answers of an earlier generation, for the next questions. */
  curationPreset: MediaHistoryInputs['curation'] | null;
  /** Results that could not become references when they were last meant to. */
  lostOutputs: number;
  /** Names of the files that were chosen last and show no picture. */
  unreadableFiles: readonly string[];
  /** References that are on their way, each a mark of its own. */
  readings: readonly object[];
}

const initialInputs = (scopeKey: string, { dropdowns, outputKind }: MediaInputConfig): Inputs => ({
  scopeKey,
  prompt: '',
  references: [],
  dropdownValues: resolveDropdownValues(dropdowns),
  transparentBackground: outputKind === 'spritesheet',
  curationPreset: null,
  lostOutputs: 0,
  unreadableFiles: [],
  readings: [],
});

const isImage = ({ type }: Blob) => type.startsWith('image/');
const slotOf = (file: File): ReferenceSlot => ({ fileName: file.name, previewUrl: URL.createObjectURL(file), file });

/** What people have entered for one plugin of a project; another one begins empty. */
export function useMediaInputs(config: MediaInputConfig, scopeKey: string) {
  const services = useServices();
  const [inputs, setInputs] = useState(() => initialInputs(scopeKey, config));
  if (inputs.scopeKey !== scopeKey) setInputs(initialInputs(scopeKey, config));
  const { restore, failureCount } = useSettledRestore(scopeKey);
  const { referenceSlots, dropdowns } = config;

  const change = (next: (inputs: Inputs) => Partial<Inputs>) =>
    setInputs((now) => (now.scopeKey === scopeKey ? { ...now, ...next(now) } : now));
  useReleasedPreviews(inputs.references);
  useInputsOfLastTime(inputs, setInputs);

  const whileReading = async <T>(read: () => Promise<T>): Promise<T> => {
    const reading = {};
    change(({ readings }) => ({ readings: [...readings, reading], unreadableFiles: [] }));
    try {
      return await read();
    } finally {
      change(({ readings }) => ({ readings: readings.filter((other) => other !== reading) }));
    }
  };

  const setReferenceAt = (slot: number, file: File) => {
    const filled = slotOf(file);
    change(({ references }) => {
      const length = Math.max(referenceSlots, slot + 1, references.length);
      const all = Array.from({ length }, (_, index) => (index === slot ? filled : (references[index] ?? null)));
      return { references: all.slice(0, referenceSlots) };
    });
  };

  /** The first file takes the slot, the others the empty ones. */
  const fillSlots = (slot: number, files: readonly File[]) => {
    const slots = files.map(slotOf);
    if (slots.length === 0) return;
    change(({ references }) => {
      const all = Array.from({ length: referenceSlots }, (_, index) => references[index] ?? null);
      for (const [index, filled] of slots.entries()) {
        const place = index === 0 ? slot : all.indexOf(null);
        if (place >= 0 && place < referenceSlots) all[place] = filled;
      }
      return { references: all };
    });
  };

  const filled = inputs.references.filter((slot) => slot !== null);
  return {
    ...inputs,
    referenceCount: filled.length,
    referenceFiles: filled.map(({ file }) => file),
    restoreFailureCount: failureCount + inputs.lostOutputs,
    /** What is generated meanwhile would be made, and paid for, without them. */
    isReadingReferences: inputs.readings.length > 0,
    setPrompt: (prompt: string) => change(() => ({ prompt })),
    setDropdown: (id: string, value: string) =>
      change(({ dropdownValues }) => ({ dropdownValues: { ...dropdownValues, [id]: value } })),
    setTransparentBackground: (transparentBackground: boolean) => change(() => ({ transparentBackground })),
    clearCurationPreset: () => change(() => ({ curationPreset: null })),
    forgetUnreadableFiles: () => change(() => ({ unreadableFiles: [] })),
    /** Files that people have chosen. */
    addReferencesAt: (slot: number, files: readonly File[]): Promise<void> =>
      whileReading(async () => {
        const images = files.filter(isImage).slice(0, referenceSlots);
        const read = await Promise.allSettled(images.map(usablePicture));
        fillSlots(
          slot,
          read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : [])),
        );
        const isUnreadable = (file: File) => !isImage(file) || read[images.indexOf(file)]?.status === 'rejected';
        change(() => ({ unreadableFiles: files.filter(isUnreadable).map(({ name }) => name) }));
      }),
    removeReference: (slot: number) =>
      change(({ references }) => ({ references: references.map((held, index) => (index === slot ? null : held)) })),

    /** Whether the output is a reference now. */
    addOutputReference: async (output: MediaHistoryOutput, slot = 0): Promise<boolean> => {
      if (output.kind !== 'image' && output.kind !== 'spritesheet') return false;
      change(() => ({ lostOutputs: 0 }));
      const { name, url, localPath } = output;
      try {
        const file = await whileReading(() =>
          readPicture(services, name, url ?? localPath).catch((error: unknown) => {
            // Its file is there without the service too.
            if (!url || !localPath) throw error;
            return readPicture(services, name, localPath);
          }),
        );
        setReferenceAt(slot, file);
        return true;
      } catch (error) {
        console.warn('Could not use history output as a reference image.', error);
        change(({ lostOutputs }) => ({ lostOutputs: lostOutputs + 1 }));
        return false;
      }
    },

    /** Begins again with what an earlier generation was made from. */
    applyEntryInputs: ({ inputs: given }: MediaHistoryEntry) => {
      change(() => ({
        prompt: given.prompt,
        references: [],
        dropdownValues: resolveDropdownValues(dropdowns, given.dropdowns),
        transparentBackground: given.background === true,
        curationPreset: Object.keys(given.curation).length > 0 ? given.curation : null,
        lostOutputs: 0,
      }));
      void whileReading(() =>
        restore(
          given.references ?? [],
          ({ name, localPath }) => readPicture(services, name, localPath),
          (files) => fillSlots(0, files),
        ),
      );
    },
  };
}

async function readPicture(
  { scopedFs, remoteAssets }: Pick<AppServices, 'scopedFs' | 'remoteAssets'>,
  name: string,
  place = '',
): Promise<File> {
  if (/^(https?|data):/.test(place)) {
    const blob = await remoteAssets.readBlob(place);
    return usablePicture(new File([blob], name, { type: blob.type || 'image/png' }));
  }
  const { contentsBase64, mimeHint } = await scopedFs.readFileBase64(place);
  const bytes = Uint8Array.from(atob(contentsBase64), (character) => character.charCodeAt(0));
  return usablePicture(new File([bytes], name, { type: mimeHint || 'image/png' }));
}

/** What was being entered when the screen was left last, also by the end of a session. */
let left: { accountId: string; inputs: Inputs } | null = null;

/** Whoever comes back to the same plugin with the same account goes on where they were. */
function useInputsOfLastTime(inputs: Inputs, restore: (inputs: Inputs) => void): void {
  const latest = useRef(inputs);
  useEffect(() => {
    latest.current = inputs;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the screen comes and goes.
  useEffect(() => {
    const { accountId } = SessionStore.getState();
    if (left?.accountId === accountId && left.inputs.scopeKey === inputs.scopeKey) {
      const references = left.inputs.references.map((slot) => slot && slotOf(slot.file));
      restore({ ...left.inputs, references, readings: [] });
      left = null;
    }
    return () => {
      const { prompt, references } = latest.current;
      const isWorthKeeping = prompt !== '' || references.some(Boolean);
      if (accountId !== null && isWorthKeeping) left = { accountId, inputs: latest.current };
    };
  }, []);
}

/** Lets go of the previews that no slot shows any more, and of all of them at the end. */
function useReleasedPreviews(references: References): void {
  const held = useRef<readonly string[]>([]);
  useEffect(() => {
    const shown = references.flatMap((slot) => slot?.previewUrl ?? []);
    for (const url of held.current) if (!shown.includes(url)) URL.revokeObjectURL(url);
    held.current = shown;
  }, [references]);
  useEffect(
    () => () => {
      for (const url of held.current) URL.revokeObjectURL(url);
    },
    [],
  );
}
