import type { FsDirectoryEntry } from '../../../shared/bridge';
import { classifyFileKind } from '../explorer/fileKinds';
import { detectSourceLanguage, isAnalyzableLanguage } from './sourceLanguage';

/** Engines keep one beside each file, and nobody opens it. */
const COMPANIONS = /\.(?:import|uid|meta)$/i;
const MEDIA = /\.(?:glb|gltf|fbx|obj|blend|dae|ttf|otf|woff2?|pdf|psd|exr|hdr|res|bin|dll|so)$/i;
const MEDIA_KINDS: ReadonlySet<string> = new Set(['image', 'audio', 'video', 'archive']);

/** What a file tells of a game's code, by its name: the lowest number tells most. */
function worthOf(path: string): number {
  if (COMPANIONS.test(path)) return 4;
  if (MEDIA.test(path) || MEDIA_KINDS.has(classifyFileKind(path))) return 3;
  const language = detectSourceLanguage(path);
  return isAnalyzableLanguage(language) && language !== 'godot-scene' ? 1 : 2;
}

/** First the files that tell most of a game's code. Those that tell as much keep their order. */
export function byWorth<Entry>(files: readonly Entry[], pathOf: (file: Entry) => string): Entry[] {
  const ranked = files.map((file) => ({ file, worth: worthOf(pathOf(file)) }));
  return ranked.sort((one, other) => one.worth - other.worth).map(({ file }) => file);
}

/** A folder's entries with as many of its files as may be read, and all of its folders. */
export function worthMost(entries: readonly FsDirectoryEntry[], mostFiles: number): readonly FsDirectoryEntry[] {
  if (entries.length <= mostFiles) return entries;
  const folders = entries.filter(({ kind }) => kind === 'directory');
  const files = entries.filter(({ kind }) => kind !== 'directory');
  return [...folders, ...byWorth(files, ({ name }) => name).slice(0, mostFiles)];
}
