import type { FsDirectoryEntry } from '../../../shared/bridge';
import { classifyFileKind } from '../explorer/fileKinds';
import { detectSourceLanguage, isAnalyzableLanguage } from './sourceLanguage';

/** Engines keep one beside each file, and nobody opens it. */
const COMPANIONS = /\.(?:import|uid|meta)$/i;
const MEDIA = /\.(?:glb|gltf|fbx|obj|blend|dae|ttf|otf|woff2?|pdf|psd|exr|hdr|res|bin|dll|so)$/i;
const MEDIA_KINDS: ReadonlySet<string> = new Set(['image', 'audio', 'video', 'archive']);

/** What a file tells of a game's code, by its name: the lowest number tells most. */
export function fileWorth(name: string): number {
  if (COMPANIONS.test(name)) return 4;
  if (MEDIA.test(name) || MEDIA_KINDS.has(classifyFileKind(name))) return 3;
  const language = detectSourceLanguage(name);
  return isAnalyzableLanguage(language) && language !== 'godot-scene' ? 1 : 2;
}

/** As many entries of a folder as may be read. None of its folders gives way to a file, nor a script to a picture. */
export function worthMost(entries: readonly FsDirectoryEntry[], most: number): readonly FsDirectoryEntry[] {
  const worth = ({ kind, name }: FsDirectoryEntry) => (kind === 'directory' ? 0 : fileWorth(name));
  return entries.length > most ? entries.toSorted((one, other) => worth(one) - worth(other)).slice(0, most) : entries;
}
