import { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { AtomicJsonStore } from '../../projects/model/files/atomicJsonStore';
import { joinStorePath } from '../../projects/model/files/paths';
import { ProjectFolderMissingError } from '../../projects/model/files/projectFolder';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { localRoot } from '../../projects/model/project';
import type { ProjectRepository } from '../../projects/model/repositories';
import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../model/codeServices';
import { CodeWorkspaceState, clampPanelSize } from '../model/codeWorkspaceState';

const FILE_NAME = 'workspace.json';
const SCHEMA_VERSION = 2;

const CodeWorkspaceStateFile = CodeWorkspaceState.extend({
  schemaVersion: z.union([z.literal(1), z.literal(SCHEMA_VERSION)]),
});

/** Keeps how people left each workbench in a file of the project. */
export class CodeWorkspaceStateStore implements CodeWorkspaceStates {
  private readonly files: AtomicJsonStore;

  constructor(
    fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {
    this.files = new AtomicJsonStore(fs);
  }

  async load(scope: CodeWorkspaceScope): Promise<CodeWorkspaceState | null> {
    const root = await this.projectRoot(scope);
    if (!root) return null;
    const { legacyWorkChannelId } = scope;
    const stored =
      (await this.files.load(statePath(root, scope), CodeWorkspaceStateFile)) ??
      (legacyWorkChannelId &&
        (await this.files.load(
          joinStorePath(projectPaths.workChannelFolder(root, legacyWorkChannelId), FILE_NAME),
          CodeWorkspaceStateFile,
        )));
    if (!stored) return null;
    const { schemaVersion: _, ...state } = stored;
    return {
      ...state,
      leftWidth: clampPanelSize('left', state.leftWidth),
      rightWidth: clampPanelSize('right', state.rightWidth),
      bottomHeight: clampPanelSize('bottom', state.bottomHeight),
    };
  }

  async save(scope: CodeWorkspaceScope, state: CodeWorkspaceState): Promise<boolean> {
    const root = await this.projectRoot(scope);
    if (!root) return true;
    try {
      await this.files.save(statePath(root, scope), { schemaVersion: SCHEMA_VERSION, ...state });
      return true;
    } catch (error) {
      console.warn(`Failed to save workspace state for ${scope.projectId}/${scope.pluginType}`, error);
      return false;
    }
  }

  private async projectRoot({ projectId }: CodeWorkspaceScope): Promise<string | null> {
    const project = await this.projects.getById(projectId);
    if (!project) throw new ProjectFolderMissingError();
    return localRoot(project);
  }
}

const statePath = (root: string, { pluginType }: CodeWorkspaceScope) =>
  joinStorePath(projectPaths.plugin(root, pluginType), FILE_NAME);
