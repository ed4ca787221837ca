import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { compareText, formatBytes } from '../../text';
import { decodedName } from '../model/files/fileNames';
import { type ListedFile, listFilesRecursively } from '../model/files/listFilesRecursively';
import { joinPath } from '../model/files/paths';
import { projectPaths } from '../model/files/projectPaths';
import { localRoot, type Project } from '../model/project';
import type { ProjectArtifactItem, ProjectArtifacts } from '../model/projectServices';
import type { WorkChannelRepository } from '../model/repositories';

const EXTENSIONS: Record<Exclude<ProjectArtifactItem['category'], 'document'>, string[]> = {
  model3d: ['fbx', 'glb', 'gltf', 'obj', 'blend', 'usd', 'usdz'],
  image: ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg', 'bmp', 'tga'],
  audio: ['wav', 'mp3', 'ogg', 'flac', 'aac'],
  code: ['cs', 'gd', 'lua', 'ts', 'js', 'py', 'cpp', 'h'],
};

const CATEGORY_BY_EXTENSION = new Map(
  (['model3d', 'image', 'audio', 'code'] as const).flatMap((category) =>
    EXTENSIONS[category].map((extension) => [extension, category] as const),
  ),
);

export function fileCategoryOf(fileName: string): ProjectArtifactItem['category'] {
  const extension = /\.([^.]*)$/.exec(fileName)?.[1]?.toLowerCase() ?? '';
  return CATEGORY_BY_EXTENSION.get(extension) ?? 'document';
}

interface ArtifactFolder {
  path: string;
  pluginName: string;
  diskPath: string;
}

/** Finds the files that the plugins keep in a project. */
export class ProjectArtifactLister implements ProjectArtifacts {
  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly workChannels: Pick<WorkChannelRepository, 'listByProject'>,
  ) {}

  async listArtifacts(
    project: Project,
    { excludePluginType }: { excludePluginType?: string } = {},
  ): Promise<ProjectArtifactItem[]> {
    const root = localRoot(project);
    if (!root) return [];
    const folders = (await this.fs.exists(projectPaths.plugins(root)))
      ? await this.pluginFolders(root)
      : await this.channelFolders(root, project.id);
    const items = await Promise.all(
      folders
        .filter(({ pluginName }) => pluginName !== excludePluginType)
        .map(async (folder) => (await listFilesRecursively(this.fs, folder.path)).map((file) => toItem(file, folder))),
    );
    return items.flat().sort((one, other) => compareText(one.name, other.name));
  }

  private async pluginFolders(root: string): Promise<ArtifactFolder[]> {
    const entries = await this.fs.listDir(projectPaths.plugins(root));
    return entries
      .filter(({ kind }) => kind === 'directory')
      .map(({ path, name }) => ({
        path,
        pluginName: decodedName(name),
        diskPath: `.quorvel/plugins/${name}`,
      }));
  }

  /** Legacy projects keep their files in the directories of the work channels. */
  private async channelFolders(root: string, projectId: string): Promise<ArtifactFolder[]> {
    const channels = await this.workChannels.listByProject(projectId);
    return channels.flatMap(({ channelMirrorPath: diskPath, pluginType: pluginName }) =>
      diskPath?.trim() ? [{ path: joinPath(root, diskPath), pluginName, diskPath }] : [],
    );
  }
}

function toItem({ path, name, size }: ListedFile, { pluginName, diskPath }: ArtifactFolder): ProjectArtifactItem {
  return {
    id: `local-artifact:${path}`,
    name,
    category: fileCategoryOf(name),
    sizeBytes: size,
    sizeLabel: formatBytes(size, 'en'),
    sourcePath: path,
    pluginName,
    diskPath,
  };
}
