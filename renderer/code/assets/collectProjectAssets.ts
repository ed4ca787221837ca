// Everything in a project that game code can use: from the histories of its plugins, here and on the server, and from the
// folders that results go into. A source that can't be read leaves out what it has.
import type { AppServices } from '../../core/services';
import type { HistoryReading } from '../../plugins/history/historyReading';
import { projectMediaHistory } from '../../plugins/history/projectMediaHistory';
import type { ThreeDHistoryItem, ThreeDHistoryPage } from '../../plugins/threeD/threeDRecords';
import { buildProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { comparablePath, joinPath } from '../../projects/model/files/paths';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { localRoot, type Project } from '../../projects/model/project';
import type { ProjectAsset } from '../model/projectAsset';
import { ASSET_SOURCE_CATEGORIES, assetKindForFileName, PROJECT_ASSET_FOLDERS, toProjectAsset } from './projectAssets';

type Services = Pick<
  AppServices,
  'plugins' | 'workChannels' | 'mediaHistory' | 'apiClient' | 'threeDGeneration' | 'scopedFs'
>;

const PAGE_SIZE = 24;
const SERVER_CATEGORIES = ['IMAGE_GENERATION', 'SOUND_GENERATION'];

/** Whether the server has older results than have been read. */
export function hasOlderResults({ apiClient }: Pick<Services, 'apiClient'>, { remoteProjectId }: Project): boolean {
  return (
    remoteProjectId !== undefined &&
    SERVER_CATEGORIES.some((category) => !projectMediaHistory(apiClient, remoteProjectId, category).isWhole)
  );
}

/** The newest come first. `reading` says how many of the server's results are enough. */
export async function collectProjectAssets(
  services: Services,
  project: Project,
  reading: HistoryReading = {},
): Promise<ProjectAsset[]> {
  const { plugins, workChannels, scopedFs } = services;
  const [definitions, channels] = await Promise.all([plugins.list(), workChannels.listByProject(project.id)]);
  const root = localRoot(project);
  if (root) await scopedFs.registerProjectRoot(root).catch(() => {});

  const ofPlugins = definitions
    .filter(({ category }) => ASSET_SOURCE_CATEGORIES.has(category))
    .map(async (plugin) => {
      const channel = channels.find(({ pluginType }) => pluginType === plugin.pluginType);
      const { legacyWorkChannelId } = buildProjectPluginContext(project.id, plugin, channel);
      const context: GenerationContext = {
        projectId: project.id,
        pluginType: plugin.pluginType,
        category: plugin.category,
        pluginName: plugin.displayName,
        ...(legacyWorkChannelId && { legacyWorkChannelId }),
      };
      const [local, models] = await Promise.all([
        localResults(services, context),
        project.remoteProjectId && plugin.category === 'three_d' ? serverModels(services, context, reading.signal) : [],
      ]);
      return [...local, ...models];
    });
  const { remoteProjectId } = project;
  const ofServer = remoteProjectId
    ? SERVER_CATEGORIES.map((category) => serverResults(services, definitions, { remoteProjectId, category }, reading))
    : [];
  const ofFolders = root ? PROJECT_ASSET_FOLDERS.map((folder) => filesIn(services, root, folder)) : [];

  const found = (await Promise.all([...ofPlugins, ...ofServer, ...ofFolders])).flat();
  return withoutRepeated(found).sort((a, b) => {
    const [before, after] = [a.createdAt ?? '', b.createdAt ?? ''];
    return before === after ? 0 : before < after ? 1 : -1;
  });
}

async function localResults(services: Services, context: GenerationContext): Promise<ProjectAsset[]> {
  const entries = await services.mediaHistory.listEntries(context).catch(() => []);
  const { pluginType, pluginName: origin } = context;
  return entries.flatMap(({ id: entryId, createdAt, outputs }) =>
    outputs.flatMap((output) => toProjectAsset({ pluginType, origin, entryId, createdAt }, output) ?? []),
  );
}

async function serverModels(
  { threeDGeneration }: Services,
  context: GenerationContext,
  signal?: AbortSignal,
): Promise<ProjectAsset[]> {
  const items: ThreeDHistoryItem[] = [];
  const seen = new Set<number | null>();
  // Until a page is the last, fails or repeats a cursor, or the query is aborted.
  for (let cursor: number | null = null; !seen.has(cursor) && !signal?.aborted; ) {
    seen.add(cursor);
    const page: ThreeDHistoryPage | null = await threeDGeneration
      .listHistory(context, { limit: PAGE_SIZE, cursor, sortOrder: 'desc' })
      .catch(() => null);
    items.push(...(page?.items ?? []));
    cursor = page?.hasNext ? page.nextCursor : null;
  }
  const { pluginType, pluginName: origin } = context;
  return items.flatMap(({ id, role, status, createdAt, content }) => {
    if (role !== 'assistant' || status !== 'completed' || !content.result) return [];
    const output = {
      id: `model_${id}`,
      name: `model_${id}.${content.result_format || 'glb'}`,
      kind: 'model' as const,
      url: content.result,
      thumbnailUrl: content.thumbnailUrl || content.preview || undefined,
    };
    return toProjectAsset({ pluginType, origin, entryId: `server_${id}`, createdAt }, output) ?? [];
  });
}

async function serverResults(
  { apiClient }: Services,
  plugins: readonly PluginDefinition[],
  { remoteProjectId, category }: { remoteProjectId: number; category: string },
  reading: HistoryReading,
): Promise<ProjectAsset[]> {
  const history = projectMediaHistory(apiClient, remoteProjectId, category);
  const items = await history.read(reading).catch(() => history.soFar);
  return items.flatMap(({ pluginType: known, pluginTitle, entry }) => {
    const pluginType = known ?? category;
    const plugin = plugins.find((each) => each.pluginType === pluginType);
    const origin = pluginTitle || plugin?.displayName || pluginType;
    const source = { pluginType, origin, entryId: entry.id, createdAt: entry.createdAt };
    return entry.outputs.flatMap((output) => toProjectAsset(source, output) ?? []);
  });
}

async function filesIn({ scopedFs }: Services, root: string, folder: string): Promise<ProjectAsset[]> {
  const entries = await scopedFs.listDir(joinPath(root, folder)).catch(() => []);
  return entries.flatMap(({ kind: entryKind, name, path }) => {
    const kind = entryKind === 'file' ? assetKindForFileName(name) : null;
    return kind ? { id: `disk:${path}`, name, kind, origin: folder, localPath: path } : [];
  });
}

/** Drops duplicates, the later of those that stand for one file. A result kept here and on the server has one id. */
function withoutRepeated(assets: readonly ProjectAsset[]): ProjectAsset[] {
  const seen = new Set<string>();
  return assets.filter(({ id, kind, localPath, url }) => {
    const keys = [`id:${id}`];
    if (localPath) keys.push(`path:${comparablePath(localPath)}`);
    if (url) keys.push(`${kind}:${url}`);
    if (keys.some((key) => seen.has(key))) return false;
    for (const key of keys) seen.add(key);
    return true;
  });
}
