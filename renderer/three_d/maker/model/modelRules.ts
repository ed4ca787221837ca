// What can be done with a 3D result, and what is known of its files.

import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../../projects/model/mediaHistory';

type AssetState = 'static' | 'rigged' | 'animated';
export type Topology = 'triangle' | 'quad' | 'lowpoly';

export const THREE_D_EXPORT_FORMATS = ['glb', 'gltf', 'fbx', 'obj', 'stl', 'usdz', '3mf'] as const;
const RIGGED_EXPORT_FORMATS: readonly string[] = ['glb', 'gltf', 'fbx', 'usdz'];
export const isExportFormatAllowed = (state: AssetState, format: string): boolean =>
  state === 'static' || RIGGED_EXPORT_FORMATS.includes(format);

export const FACE_LIMIT_RANGES = {
  triangle: { min: 500, max: 2_000_000, step: 500 },
  quad: { min: 500, max: 150_000, step: 500 },
} as const;
export const DEFAULT_FACE_LIMIT = 30_000;

type Content = ThreeDHistoryContent | null | undefined;

export const isRiggedContent = (content: Content): boolean => content?.mode === 'auto_rig';

export const sortedAnimations = (content: Content) =>
  Object.entries(content?.animations ?? {})
    .map(([identifier, animation]) => ({ identifier, animation }))
    .sort((one, other) => one.identifier.localeCompare(other.identifier));

export function animationResultUrl(content: Content, animationId: string | null): string | null {
  const animation = animationId === null ? undefined : content?.animations[animationId];
  return (animation?.status === 'completed' && (animation.preview || animation.result)) || null;
}

export function downloadAssetState(content: Content, animationId: string | null): AssetState {
  if (animationResultUrl(content, animationId)) return 'animated';
  return isRiggedContent(content) ? 'rigged' : 'static';
}

/** The name that an animation has when no catalogue knows it. */
export const lastIdentifierSegment = (identifier: string): string => identifier.split(':').at(-1) ?? identifier;

const pathOf = (url: string): string | null => {
  try {
    return new URL(url, 'http://model.invalid').pathname;
  } catch {
    return null;
  }
};

/** In lower case, without its dot; empty when there is none. */
export const urlExtension = (url: string): string =>
  /\.([a-z0-9]+)$/i.exec(pathOf(url) ?? '')?.[1]?.toLowerCase() ?? '';

/**
 * Detects truncated files. Only a GLB states its length; other files count as whole, since people may have changed
 * them.
 */
export function isWholeModel(path: string, bytes: Uint8Array): boolean {
  if (urlExtension(path) !== 'glb') return true;
  const head = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const GLTF = 0x46546c67;
  return bytes.length >= 12 && head.getUint32(0, true) === GLTF && head.getUint32(8, true) <= bytes.length;
}

export function lastUrlSegment(url: string): string {
  const segment = pathOf(url)?.split('/').at(-1) ?? '';
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

export type ModelOutput = MediaHistoryOutput & { url: string };
const isModel = (output: MediaHistoryOutput): output is ModelOutput => output.kind === 'model' && Boolean(output.url);
export const modelsOf = (entry: MediaHistoryEntry | null | undefined): ModelOutput[] =>
  entry?.outputs.filter(isModel) ?? [];

export const entryOutputOfFormat = (entry: MediaHistoryEntry | undefined, format: string): ModelOutput | undefined =>
  modelsOf(entry).find(({ name, url }) => (urlExtension(name) || urlExtension(url)) === format);

/** Whether the 3D view can show the file. */
const isViewerModelUrl = (url: string): boolean => ['', 'glb', 'gltf', 'fbx'].includes(urlExtension(url));

export function stageableOutputs(entries: readonly MediaHistoryEntry[]): ModelOutput[] {
  const all = entries.flatMap(modelsOf).filter(({ url }) => isViewerModelUrl(url));
  return all.filter(({ id }, index) => all.findIndex((other) => other.id === id) === index);
}
