import { z } from 'zod';
import type { GenerationContext } from './generationContext';

/** What the plugins of a project produced, as `history.json` keeps it. */

const TextMap = z.record(z.string(), z.string());

export const MediaOutputKind = z.enum(['image', 'spritesheet', 'audio', 'model', 'sound_code']);
export type MediaOutputKind = z.infer<typeof MediaOutputKind>;

const MediaHistoryOutput = z.object({
  /** Unique within its entry. */
  id: z.string(),
  name: z.string(),
  kind: MediaOutputKind,
  seed: z.string(),
  /** Playing time, such as "0:45". */
  duration: z.string().optional(),
  /** Shown in place of the name. */
  label: z.string().optional(),
  animated: z.boolean().optional(),
  aspect: z.string(),
  /** Where the service has the file. */
  url: z.string().optional(),
  /** The program of a `sound_code` output. */
  code: z.string().optional(),
  thumbnailUrl: z.string().optional(),
  /** The copy in the project. */
  localPath: z.string().optional(),
  saveError: z.literal('local-save-failed').optional(),
});

const MediaHistoryInputs = z.object({
  prompt: z.string(),
  referenceCount: z.number(),
  inspectorTags: z.array(TextMap).optional(),
  /** The chosen value of each option. */
  dropdowns: TextMap,
  /** Whether a transparent background was asked for. */
  background: z.boolean().optional(),
  curation: z.record(z.string(), z.array(z.string())),
  /** `localPath` is an address where the service has told of them; then the project may have a file too. */
  references: z
    .array(z.object({ name: z.string(), localPath: z.string(), savedPath: z.string().optional() }))
    .optional(),
});
export type MediaHistoryInputs = z.infer<typeof MediaHistoryInputs>;

const MediaHistoryEntry = z.object({
  /** `server` mirrors a result that the service keeps, `local` exists in this project only. */
  origin: z.enum(['server', 'local']).optional(),
  /** The server project that lists it: people who share the project's folder may each have one of their own. */
  remoteProjectId: z.number().optional(),
  id: z.string(),
  createdAt: z.string(),
  inputs: MediaHistoryInputs,
  outputs: z.array(MediaHistoryOutput),
  creditCost: z.number(),
});

/** The last written entry comes first; an id occurs once. */
export const MediaHistoryManifest = z.object({
  schemaVersion: z.literal(1),
  entries: z.array(MediaHistoryEntry),
});

// Screens mark entries with what they know about them. Reading a manifest drops these marks.

export type MediaHistoryOutput = z.infer<typeof MediaHistoryOutput> & {
  savedLocally?: boolean;
  isMock?: boolean;
  /** Why the file could not be saved just now. */
  saveFailure?: unknown;
};

export type MediaHistoryEntry = Omit<z.infer<typeof MediaHistoryEntry>, 'outputs'> & {
  outputs: MediaHistoryOutput[];
  /** `asking`: it waits for somebody's answer. */
  status?: 'pending' | 'asking' | 'completed' | 'failed' | 'error';
  error?: string;
  savedLocally?: boolean;
};

export interface OutputFile {
  name: string;
  bytes: Uint8Array;
}

/** Keeps the history and the files of each project plugin. Without a project folder, entries pass through unchanged. */
export interface MediaHistory {
  /** The last written entry first. The list must not be changed in place. */
  listEntries(context: GenerationContext): Promise<MediaHistoryEntry[]>;
  /** Saves the entry's files and puts it first. */
  archiveEntry(
    context: GenerationContext,
    entry: MediaHistoryEntry,
    referenceFiles?: readonly File[],
  ): Promise<MediaHistoryEntry>;
  /** `entry` is taken up where the project doesn't have it. */
  appendOutput(
    context: GenerationContext,
    entryId: string,
    output: MediaHistoryOutput,
    entry?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput>;
  /** Saves one output because the user asks for it, whatever the project's settings say. */
  downloadOutput(
    context: GenerationContext,
    output: MediaHistoryOutput,
    entry?: MediaHistoryEntry,
  ): Promise<MediaHistoryOutput>;
  /** For files that belong together: one number is free for all. Gives their paths, or null without a project folder. */
  saveOutputFiles(context: GenerationContext, files: readonly OutputFile[]): Promise<string[] | null>;
  /**
   * Keeps with an entry what people go on with, where its files don't hold all of it. It goes when the entry does. Without a
   * project folder it does nothing.
   */
  keepDocument(context: GenerationContext, entryId: string, document: Uint8Array): Promise<void>;
  readDocument(context: GenerationContext, entryId: string): Promise<Uint8Array<ArrayBuffer> | null>;
  removeEntry(context: GenerationContext, entryId: string): Promise<void>;
  /**
   * The server that the entries of the project, or of one plugin, came from isn't its own any more: they belong to the
   * project alone now.
   */
  makeOwn(projectId: string, pluginType?: string): Promise<void>;
}
