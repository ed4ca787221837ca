import { z } from 'zod';
import { createStore } from 'zustand';
import type { AppServices } from '../../../core/services';
import type { MediaHistoryEntry, MediaHistoryInputs, MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { resolveDropdownValues } from '../../inputs/inputValues';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { readOutputPicture, readPicture } from '../pictures/readPicture';
import { usablePicture } from '../pictures/referencePicture';

interface ReferenceSlot {
  fileName: string;
  /** Shows the file in the page. */
  previewUrl: string;
  file: File;
}

interface Inputs extends Pick<Entered, 'curationPreset'> {
  prompt: string;
  /** One for each slot that was ever filled; empty ones are null. */
  references: readonly (ReferenceSlot | null)[];
  dropdownValues: Readonly<Record<string, string>>;
  transparentBackground: boolean;
  /** References of an earlier generation, or results, that could not be taken when they were last meant to. */
  restoreFailureCount: number;
  /** References that are on their way, each a mark of its own. What is generated meanwhile would be made without them. */
  readings: readonly object[];
}

/** What something is made from, as it stands in the fields at one moment. */
export interface Entered {
  inputs: MediaHistoryInputs;
  referenceFiles: readonly File[];
  /** The answers of an earlier generation, for the next questions. */
  curationPreset: MediaHistoryInputs['curation'] | null;
}

export function isEnough(
  { inputs: { prompt }, referenceFiles }: Entered,
  { referenceRequired, maxPromptLength = Number.POSITIVE_INFINITY }: MediaInputConfig,
): boolean {
  const isWritten = prompt.trim() !== '' && prompt.length <= maxPromptLength;
  return isWritten && (!referenceRequired || referenceFiles.length > 0);
}

/** What is entered. The references themselves are too large to be kept again with each letter. */
export const InputsDraft = z.object({
  prompt: z.string(),
  dropdowns: z.record(z.string(), z.string()),
  background: z.boolean(),
  /** How many there were: people hear that they are to be chosen again. */
  references: z.number().default(0),
});
type InputsDraft = z.infer<typeof InputsDraft>;

type Files = Pick<AppServices, 'scopedFs' | 'remoteAssets'>;

const slotOf = (file: File): ReferenceSlot => ({ fileName: file.name, previewUrl: URL.createObjectURL(file), file });

/** What people have entered for one plugin of a project. It waits for them while they are elsewhere. */
export class MediaInputs {
  readonly state;
  /** Counts the restorations of earlier generations: stale results of the one before are dropped. */
  private restorations = 0;

  constructor(
    private readonly files: Files,
    private readonly config: Pick<MediaInputConfig, 'dropdowns' | 'referenceSlots' | 'outputKind'>,
    /** From before the application was closed. */
    draft: InputsDraft | null = null,
  ) {
    this.state = createStore<Inputs>(() => ({
      prompt: draft?.prompt ?? '',
      references: [],
      dropdownValues: resolveDropdownValues(config.dropdowns, draft?.dropdowns),
      transparentBackground: draft?.background ?? config.outputKind === 'spritesheet',
      curationPreset: null,
      restoreFailureCount: draft?.references ?? 0,
      readings: [],
    }));
    this.state.subscribe(({ references }, before) => {
      if (references === before.references) return;
      const shown = new Set(references.map((slot) => slot?.previewUrl));
      for (const slot of before.references)
        if (slot && !shown.has(slot.previewUrl)) URL.revokeObjectURL(slot.previewUrl);
    });
  }

  readonly setPrompt = (prompt: string): void => this.state.setState({ prompt });

  readonly setDropdown = (id: string, value: string): void =>
    this.state.setState(({ dropdownValues }) => ({ dropdownValues: { ...dropdownValues, [id]: value } }));

  readonly setTransparentBackground = (transparentBackground: boolean): void =>
    this.state.setState({ transparentBackground });

  readonly removeReference = (slot: number): void =>
    this.state.setState(({ references }) => ({
      references: references.map((held, index) => (index === slot ? null : held)),
    }));

  /** Files that people have chosen. What shows no picture is ignored. */
  readonly addReferencesAt = (slot: number, files: readonly File[]): Promise<void> =>
    this.whileReading(async () => {
      const images = files.filter(({ type }) => type.startsWith('image/')).slice(0, this.config.referenceSlots);
      const read = await Promise.allSettled(images.map(usablePicture));
      this.fillSlots(slot, read.flatMap(fulfilled));
      this.state.setState({ restoreFailureCount: 0 });
    });

  /** Whether the output is a reference now. */
  readonly addOutputReference = async (output: MediaHistoryOutput, slot = 0): Promise<boolean> => {
    if (output.kind !== 'image' && output.kind !== 'spritesheet') return false;
    this.state.setState({ restoreFailureCount: 0 });
    try {
      const file = await this.whileReading(() => readOutputPicture(this.files, output));
      this.fillSlots(slot, [file]);
      return true;
    } catch (error) {
      console.warn('Could not use history output as a reference image.', error);
      this.state.setState({ restoreFailureCount: 1 });
      return false;
    }
  };

  /** Begins again with what an earlier generation was made from. */
  readonly applyEntryInputs = async ({ inputs }: MediaHistoryEntry): Promise<void> => {
    this.restorations += 1;
    const restoration = this.restorations;
    const { prompt, dropdowns, background = false, curation, references = [] } = inputs;
    this.state.setState({
      prompt,
      dropdownValues: resolveDropdownValues(this.config.dropdowns, dropdowns),
      transparentBackground: background,
      curationPreset: Object.keys(curation).length > 0 ? curation : null,
      references: [],
      restoreFailureCount: 0,
    });
    const read = await this.whileReading(() =>
      Promise.allSettled(
        references.map(({ name, localPath, savedPath }) => readPicture(this.files, name, localPath, savedPath)),
      ),
    );
    if (restoration !== this.restorations) return;
    const files = read.flatMap(fulfilled);
    this.state.setState({ restoreFailureCount: read.length - files.length });
    this.fillSlots(0, files);
  };

  /** While references are on their way, something would be made without them. */
  areRead(): boolean {
    return this.state.getState().readings.length === 0;
  }

  /** null where nothing was entered. */
  draft(): InputsDraft | null {
    const { inputs, referenceFiles } = this.take();
    const { prompt, dropdowns, background = false } = inputs;
    const references = referenceFiles.length + this.state.getState().restoreFailureCount;
    const usual = resolveDropdownValues(this.config.dropdowns);
    const isChosen = Object.entries(dropdowns).some(([id, value]) => value !== usual[id]);
    const isUsual =
      prompt === '' && !isChosen && references === 0 && background === (this.config.outputKind === 'spritesheet');
    return isUsual ? null : { prompt, dropdowns, background, references };
  }

  take(): Entered {
    const {
      prompt,
      references,
      dropdownValues: dropdowns,
      transparentBackground,
      curationPreset,
    } = this.state.getState();
    const referenceFiles = references.flatMap((slot) => slot?.file ?? []);
    const referenceCount = referenceFiles.length;
    return {
      inputs: { prompt, referenceCount, dropdowns, background: transparentBackground, curation: {} },
      referenceFiles,
      curationPreset,
    };
  }

  /** A generation has begun with what stands here: answers from before and notices have done their part. */
  noteTaken(): void {
    this.state.setState({ curationPreset: null, restoreFailureCount: 0 });
  }

  /** The first file takes the slot, the others the empty ones. */
  private fillSlots(slot: number, files: readonly File[]): void {
    this.state.setState(({ references }) => {
      const all = Array.from({ length: this.config.referenceSlots }, (_, index) => references[index] ?? null);
      for (const [index, file] of files.entries()) {
        const place = index === 0 ? slot : all.indexOf(null);
        if (place >= 0 && place < all.length) all[place] = slotOf(file);
      }
      return { references: all };
    });
  }

  private async whileReading<T>(read: () => Promise<T>): Promise<T> {
    const reading = {};
    this.state.setState(({ readings }) => ({ readings: [...readings, reading] }));
    try {
      return await read();
    } finally {
      this.state.setState(({ readings }) => ({ readings: readings.filter((other) => other !== reading) }));
    }
  }
}

const fulfilled = <T>(result: PromiseSettledResult<T>): T[] => (result.status === 'fulfilled' ? [result.value] : []);
