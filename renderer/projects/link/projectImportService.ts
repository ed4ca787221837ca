import type { ApiClient } from '../../core/api/apiClient';
import { projectRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { pluginTypeForServerKey } from '../../core/plugins/pluginServerKeys';
import { createFolder, withFolderRemoteProject } from '../model/folder';
import type { ImportTransaction, StagedProject } from '../model/importTransaction';
import type { PluginCatalog } from '../model/pluginCatalog';
import type { Project } from '../model/project';
import type { ImportResult, OpenCarriedFolder, ProjectImport, RemoteProjectSummary } from '../model/projectServices';
import type { ProjectRepository } from '../model/repositories';
import {
  countServerChannels,
  type ServerProjectNode,
  ServerProjectTree,
  type ServerWorkChannel,
} from '../model/serverProjects';
import { createWorkChannelRecord, type WorkChannel, withRemoteWorkspace } from '../model/workChannel';
import { type ReadSession, SessionSnapshot } from './sessionSnapshot';

interface Parts {
  api: ApiClient;
  session: ReadSession;
  /** The guarded ones. */
  projects: Pick<ProjectRepository, 'list'>;
  plugins: Pick<PluginCatalog, 'getByPluginType'>;
  imports: Pick<ImportTransaction, 'run' | 'retryCleanup' | 'recoveries'>;
  openCarriedFolder: OpenCarriedFolder;
  onProjectsChanged: () => void;
}

const projectName = ({ id, name }: ServerProjectNode) => name.trim() || `Project ${id}`;

const importedAs = (projects: Project[], { id }: ServerProjectNode) =>
  projects.find(({ remoteProjectId }) => remoteProjectId === id);

/** Makes local projects of the signed-in account's projects on the server. */
export class ProjectImportService implements ProjectImport {
  private readonly importsInProgress = new Set<number>();

  constructor(private readonly parts: Parts) {}

  async listRemoteProjects(): Promise<RemoteProjectSummary[]> {
    const { projects, imports } = this.parts;
    const session = new SessionSnapshot(this.parts.session);
    const [nodes, localProjects, recoveries] = await Promise.all([
      this.fetchProjects(),
      projects.list({ includeUnreachable: true }),
      imports.recoveries(),
    ]);
    session.assertActive();
    return nodes.map((node) => ({
      remoteProjectId: node.id,
      name: projectName(node),
      folderCount: node.projects.length,
      channelCount: countServerChannels(node),
      alreadyImportedAs: importedAs(localProjects, node)?.id ?? null,
      ...(recoveries.has(node.id) && { recoveryRequired: true }),
    }));
  }

  retryCleanup(remoteProjectId: number): Promise<void> {
    return this.parts.imports.retryCleanup(remoteProjectId);
  }

  async importProject(remoteProjectId: number, parentFolder: string): Promise<ImportResult> {
    if (this.importsInProgress.has(remoteProjectId)) throw new Error('This project is already being imported.');
    this.importsInProgress.add(remoteProjectId);
    try {
      return await this.import(remoteProjectId, parentFolder);
    } finally {
      this.importsInProgress.delete(remoteProjectId);
    }
  }

  private async import(remoteProjectId: number, parentFolder: string): Promise<ImportResult> {
    const { projects, imports, openCarriedFolder, onProjectsChanged } = this.parts;
    const { assertActive } = new SessionSnapshot(this.parts.session);
    const accountId = assertActive();
    const nodes = await this.fetchProjects().finally(assertActive);
    const node = nodes.find(({ id }) => id === remoteProjectId);
    if (!node) throw new Error('That project no longer exists on the server.');
    const existing = importedAs(await projects.list({ includeUnreachable: true }), node);
    assertActive();
    if (existing) throw new Error(`Already imported as "${existing.name}".`);

    // The project's own folder may have come from another computer: an import beside it, or in it, would be an empty
    // duplicate.
    const carried = await openCarriedFolder(remoteProjectId, parentFolder, projectName(node));
    if (carried) {
      onProjectsChanged();
      return { project: carried, importedFolders: 0, importedChannels: 0, skippedChannels: 0 };
    }
    const result = await imports.run(
      remoteProjectId,
      parentFolder,
      projectName(node),
      (staged) => this.fill(staged, node, assertActive),
      { accountId, description: node.description, assertActive },
    );
    onProjectsChanged();
    assertActive();
    return result;
  }

  private async fetchProjects(): Promise<ServerProjectNode[]> {
    return (await sendApiRequest(this.parts.api, projectRequests.list(), ServerProjectTree)).projects;
  }

  /** Folders hold no folders here: what lies one level below a folder's project comes into that folder. */
  private async fill(
    { project, folders, workChannels }: StagedProject,
    node: ServerProjectNode,
    assertActive: () => void,
  ): Promise<ImportResult> {
    const result = { project, importedFolders: 0, importedChannels: 0, skippedChannels: 0 };
    const channelsBelow = (child: ServerProjectNode) =>
      [child, ...child.projects].flatMap((holder) => holder.workChannels);

    const addChannels = async (channels: ServerWorkChannel[], folderId: string | null) => {
      for (const channel of channels) {
        assertActive();
        const record = await this.toWorkChannel(channel, project.id, folderId);
        if (record) await workChannels.save(record);
        result[record ? 'importedChannels' : 'skippedChannels'] += 1;
      }
    };

    await addChannels(node.workChannels, null);
    for (const child of node.projects) {
      assertActive();
      const name = child.name.trim() || `Folder ${child.id}`;
      const folder = await folders.save(
        withFolderRemoteProject(createFolder({ projectId: project.id, name }), child.id),
      );
      result.importedFolders += 1;
      await addChannels(channelsBelow(child), folder.id);
    }
    return result;
  }

  /** null for a channel of a plugin that the application doesn't have. */
  private async toWorkChannel(
    { id, name, pluginKey }: ServerWorkChannel,
    projectId: string,
    folderId: string | null,
  ): Promise<WorkChannel | null> {
    const pluginType = pluginTypeForServerKey(pluginKey);
    const plugin = pluginType === undefined ? null : await this.parts.plugins.getByPluginType(pluginType);
    const inputMode = plugin?.manifest.supportedInputModes[0];
    if (!plugin || !inputMode) return null;
    const record = createWorkChannelRecord({
      projectId,
      folderId,
      name: name.trim() || plugin.displayName,
      category: plugin.category,
      pluginType: plugin.pluginType,
      inputMode,
    });
    return withRemoteWorkspace(record, id, pluginKey);
  }
}
