import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { type Artifact, parseArtifact } from '../model/artifact';
import { AtomicJsonStore } from '../model/files/atomicJsonStore';
import { TaskChains } from '../model/files/taskChains';
import { ARTIFACT_FILE, ArtifactFile, userDataPath } from '../model/files/userDataFiles';
import type { ArtifactRepository } from '../model/repositories';

/** The saved outputs of all projects, kept in one file. */
export class FileArtifactRepository implements ArtifactRepository {
  private readonly store: AtomicJsonStore;
  private readonly turns = new TaskChains();

  constructor(private readonly fs: ScopedFileSystem) {
    this.store = new AtomicJsonStore(fs);
  }

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<Artifact[]> {
    const all = await this.turns.run(ARTIFACT_FILE, async () => this.load(await this.path()));
    const found = all.filter((artifact) => artifact.projectId === projectId && artifact.pluginType === pluginType);
    await this.openFoldersOf(found);
    return found;
  }

  async save(given: Artifact): Promise<Artifact> {
    const artifact = parseArtifact(given);
    return this.turns.run(ARTIFACT_FILE, async () => {
      const path = await this.path();
      const others = (await this.load(path)).filter(({ id }) => id !== artifact.id);
      await this.store.save(path, { schemaVersion: 1, artifacts: [...others, artifact] });
      return artifact;
    });
  }

  private async load(path: string): Promise<Artifact[]> {
    return (await this.store.load(path, ArtifactFile, { throwOnError: true }))?.artifacts ?? [];
  }

  private path(): Promise<string> {
    return userDataPath(this.fs, ARTIFACT_FILE);
  }

  /** Files outside of projects can be looked at only after the host has been told of their folders. */
  private async openFoldersOf(artifacts: Artifact[]): Promise<void> {
    const saved = artifacts.filter(({ ref }) => ref.type === 'local_path');
    const folders = new Set(saved.map(({ metadata }) => metadata.downloadDirectory));
    await Promise.allSettled(
      [...folders].map((folder) => typeof folder === 'string' && this.fs.registerProjectRoot(folder)),
    );
  }
}
