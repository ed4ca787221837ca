/*
 * Keeps a list of media history entries for each project and plugin type, newest archived first.
 * The methods that alter a list hand a function to change, which stores the result and then raises
 * the shared revision. Outputs are handed back as they came, and the methods for files and
 * documents do nothing or give null.
 */
import type { GenerationContext } from '../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../projects/model/mediaHistory';
import { mediaHistoryRevisionStore } from '../projects/model/revisionStores';

/** Keeps histories as long as the page lives, and saves no files. */
export class MemoryMediaHistory implements MediaHistory {
  private readonly histories = new Map<string, MediaHistoryEntry[]>();

  async listEntries(context: GenerationContext): Promise<MediaHistoryEntry[]> {
    return this.histories.get(keyOf(context)) ?? [];
  }

  async archiveEntry(context: GenerationContext, entry: MediaHistoryEntry): Promise<MediaHistoryEntry> {
    // An entry archived again under the same id replaces the old one and moves to the front.
    await this.change(context, (entries) => [entry, ...entries.filter(({ id }) => id !== entry.id)]);
    return entry;
  }

  async appendOutput(
    context: GenerationContext,
    entryId: string,
    output: MediaHistoryOutput,
  ): Promise<MediaHistoryOutput> {
    // Builds a new entry and a new outputs array rather than altering the stored ones. An unknown
    // id leaves the entries as they are.
    await this.change(context, (entries) =>
      entries.map((entry) => (entry.id === entryId ? { ...entry, outputs: [...entry.outputs, output] } : entry)),
    );
    return output;
  }

  async downloadOutput(_context: GenerationContext, output: MediaHistoryOutput): Promise<MediaHistoryOutput> {
    return output;
  }

  async saveOutputFiles(): Promise<null> {
    return null;
  }

  async keepDocument(): Promise<void> {}

  async readDocument(): Promise<null> {
    return null;
  }

  async removeEntry(context: GenerationContext, entryId: string): Promise<void> {
    await this.change(context, (entries) => entries.filter(({ id }) => id !== entryId));
  }

  /** Without a server there is nothing else. */
  async makeOwn(): Promise<void> {}

  private async change(
    context: GenerationContext,
    changed: (entries: MediaHistoryEntry[]) => MediaHistoryEntry[],
  ): Promise<void> {
    this.histories.set(keyOf(context), changed(await this.listEntries(context)));
    // Comes after the new list is set, so whoever reacts to the revision reads the new entries.
    mediaHistoryRevisionStore.getState().bump();
  }
}

function keyOf({ projectId, pluginType }: GenerationContext): string {
  return `${projectId}:${pluginType}`;
}
