import { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { Artifact, parseArtifact } from '../model/artifact';
import { AtomicJsonStore } from '../model/files/atomicJsonStore';
import { ListChanges } from '../model/files/listChanges';
import { readEntries } from '../model/files/storedList';
import { UnreadableFile } from '../model/files/unreadableFile';
import { ARTIFACT_FILE, userDataPath } from '../model/files/userDataFiles';
import type { ArtifactRepository } from '../model/repositories';

/** The saved outputs of all projects, kept in one file. */
export class FileArtifactRepository implements ArtifactRepository {
  private readonly artifacts: ListChanges<Artifact>;

  constructor(private readonly fs: ScopedFileSystem) {
    this.artifacts = new ListChanges(new ArtifactFile(fs));
  }

  async listByProjectPlugin(projectId: string, pluginType: string): Promise<Artifact[]> {
    const all = await this.artifacts.read();
    const found = all.filter((artifact) => artifact.projectId === projectId && artifact.pluginType === pluginType);
    await this.openFoldersOf(found);
    return found;
  }

  async save(given: Artifact): Promise<Artifact> {
    const artifact = parseArtifact(given);
    await this.artifacts.change((all) => [...all.filter(({ id }) => id !== artifact.id), artifact]);
    return artifact;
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

const StoredArtifacts = z.object({ schemaVersion: z.literal(1), artifacts: z.array(z.unknown()) });

/**
 * The file of all artifacts, with a backup. When neither can be understood, the file is set aside, and new artifacts
 * are saved all the same.
 */
class ArtifactFile {
  private readonly store: AtomicJsonStore;
  private unreadable: UnreadableFile | null = null;

  constructor(private readonly fs: ScopedFileSystem) {
    this.store = new AtomicJsonStore(fs);
  }

  async read(): Promise<Artifact[]> {
    const path = await userDataPath(this.fs, ARTIFACT_FILE);
    this.unreadable ??= new UnreadableFile(this.fs, path, 'artifacts');
    try {
      const stored = await this.store.load(path, StoredArtifacts, { throwOnError: true });
      if (!stored) return [];
      const { entries, isWhole } = await readEntries(stored, 'artifacts', Artifact);
      if (!isWhole) await this.unreadable.setAside(JSON.stringify(stored));
      return entries;
    } catch (failure) {
      // Any other one says that the file can't be reached: it may be sound.
      if (!(failure instanceof AggregateError)) throw failure;
      console.warn(`Unreadable file at ${path}; starting fresh.`, failure);
      // Only the backup may be there.
      await this.unreadable.setAside((await readText(this.fs, path)) ?? '');
      return [];
    }
  }

  async write(artifacts: Artifact[]): Promise<void> {
    await this.unreadable?.keep();
    await this.store.save(await userDataPath(this.fs, ARTIFACT_FILE), { schemaVersion: 1, artifacts });
  }
}
