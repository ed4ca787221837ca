import { z } from 'zod';
import { NonEmptyText } from './recordValues';

/** The gradients that a project can have as its cover. */
export const COVER_KEYS = [
  'cover_aurora',
  'cover_ember',
  'cover_tide',
  'cover_violet',
  'cover_meadow',
  'cover_dusk',
] as const;

/** The cover that a new project starts with. */
export const DEFAULT_COVER_KEY = 'cover_aurora';

/** The images that a cover can be made of, as a file input takes them. */
export const COVER_ACCEPT_TYPES = 'image/png,image/jpeg,image/webp,image/gif';

const COVERS_KEY = 'quorvel_project_covers_v1';

const UploadedCover = z.object({
  projectId: NonEmptyText,
  dataUrl: NonEmptyText,
  mimeType: NonEmptyText,
  fileName: NonEmptyText,
  /** Milliseconds since 1970. */
  updatedAt: z.number(),
});
type UploadedCover = z.infer<typeof UploadedCover>;

/** Cached: every card asks for its cover by itself, and there may be megabytes to parse. */
let latest = { text: '', covers: new Map<string, UploadedCover>() };

/** By cover id. What isn't sound is left out. */
export function loadUploadedCovers(): Map<string, UploadedCover> {
  const text = (typeof localStorage !== 'undefined' && localStorage.getItem(COVERS_KEY)) || '';
  if (text !== latest.text) latest = { text, covers: parseCovers(text) };
  return new Map(latest.covers);
}

function parseCovers(text: string): Map<string, UploadedCover> {
  const covers = new Map<string, UploadedCover>();
  for (const [id, stored] of Object.entries(parseObject(text))) {
    const { data: cover } = UploadedCover.safeParse(stored);
    if (cover) covers.set(id, cover);
  }
  return covers;
}

function parseObject(text: string): object {
  try {
    const stored: unknown = JSON.parse(text);
    return typeof stored === 'object' && stored !== null ? stored : {};
  } catch {
    return {};
  }
}

/** Throws when the covers don't fit into the storage; those of before then stay. */
export function saveUploadedCovers(covers: ReadonlyMap<string, UploadedCover>): void {
  if (typeof localStorage === 'undefined') return;
  localStorage.setItem(COVERS_KEY, JSON.stringify(Object.fromEntries(covers)));
}

export function readFileAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onloadend = () => {
      if (typeof reader.result === 'string') resolve(reader.result);
      else reject(new Error('Could not read the image file.'));
    };
    reader.readAsDataURL(file);
  });
}
