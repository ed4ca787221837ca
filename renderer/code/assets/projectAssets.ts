import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import type { ProjectAsset } from '../model/projectAsset';

/** Plugins of these categories make things that game code can use. */
export const ASSET_SOURCE_CATEGORIES: ReadonlySet<PluginCategory> = new Set<PluginCategory>([
  ...(['image', 'sprite', 'ui_icon', 'sound', 'three_d'] as const),
]);

/** Where a project keeps what was made; searched without their subfolders. */
export const PROJECT_ASSET_FOLDERS = ['2d', '3d', 'sound', 'sprite-editor'] as const;

const KIND_PATTERNS: readonly (readonly [RegExp, ProjectAsset['kind']])[] = [
  [/\.(?:glb|gltf|fbx|obj)$/i, 'model'],
  [/\.(?:wav|mp3|ogg|flac|m4a|aac)$/i, 'audio'],
  [/\.(?:js|ts)$/i, 'sound_code'],
  [/\.(?:png|jpe?g|webp|gif|apng|bmp|svg)$/i, 'image'],
];

export const assetKindForFileName = (name: string): ProjectAsset['kind'] | null =>
  KIND_PATTERNS.find(([pattern]) => pattern.test(name))?.[1] ?? null;

interface AssetSource {
  pluginType: string;
  origin: string;
  entryId: string;
  createdAt?: string;
}

/** null for a result without anything to copy. */
export function toProjectAsset(
  { pluginType, origin, entryId, createdAt }: AssetSource,
  output: Pick<MediaHistoryOutput, 'id' | 'name' | 'kind' | 'localPath' | 'url' | 'code' | 'thumbnailUrl'>,
): ProjectAsset | null {
  const { id, name, kind, localPath, url, code, thumbnailUrl } = output;
  if (!localPath && !url && !code) return null;
  return {
    id: [pluginType, entryId, id].join(':'),
    name,
    kind,
    origin,
    ...(createdAt && { createdAt }),
    ...(localPath && { localPath }),
    ...(url && { url }),
    ...(code && { code }),
    ...(thumbnailUrl && { thumbnailUrl }),
  };
}
