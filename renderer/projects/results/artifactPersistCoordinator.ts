import { createId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { workspaceTabOf } from '../../core/routes/workspaceTabs';
import { parseArtifact } from '../model/artifact';
import { joinPath } from '../model/files/paths';
import type { PersistPolicy } from '../model/pluginDefinition';
import { localRoot, type Project } from '../model/project';
import type { PersistArtifactRequest, PersistArtifactResult, PersistCoordinator } from '../model/projectServices';
import { newAudit, nowIso } from '../model/recordValues';
import type { ArtifactRepository } from '../model/repositories';
import { type NewFile, writeNewFile } from './writeNewFile';

interface Ports {
  scopedFs: ScopedFileSystem;
  artifacts: Pick<ArtifactRepository, 'save'>;
}

/**
 * Saves what people choose to keep, such as a document or a 3D model, where they choose: first the file, then a record
 * of its own that tells where it is. What belongs to a history is saved with it, by `MediaHistoryArchive`.
 */
export class ArtifactPersistCoordinator implements PersistCoordinator {
  constructor(private readonly ports: Ports) {}

  allowsAutoPersist(policy: PersistPolicy): boolean {
    return policy === 'immediate';
  }

  requiresExplicitSave(policy: PersistPolicy): boolean {
    return policy === 'explicit_save' || policy === 'snapshot_session';
  }

  resolveDestinationDir({
    project,
    plugin,
    destination,
  }: Pick<PersistArtifactRequest, 'project' | 'plugin' | 'destination'>): string | null {
    if (destination.kind === 'custom') return destination.dir ?? null;
    const root = localRoot(project);
    return root && joinPath(root, workspaceTabOf(plugin.category, plugin.pluginType));
  }

  async persistArtifact(request: PersistArtifactRequest): Promise<PersistArtifactResult> {
    const { project, plugin, fieldKey, kind, label, sourceUrl, fileName, metadata } = request;
    const folder = this.resolveDestinationDir(request);
    const projectRoot = request.destination.kind === 'plugin' ? rootOf(project) : undefined;
    const writtenPath = folder ? await this.writeFile({ folder, name: fileName, projectRoot }, request) : null;
    const artifact = parseArtifact({
      schemaVersion: 1,
      id: createId('art'),
      projectId: project.id,
      pluginType: plugin.pluginType,
      fieldKey,
      kind,
      label,
      ref: writtenPath === null ? { type: 'mock', value: sourceUrl } : { type: 'local_path', value: writtenPath },
      metadata: { ...metadata, ...(folder && { downloadDirectory: folder }), sourceUrl, fileName },
      audit: newAudit(),
    });
    return { artifact: await this.ports.artifacts.save(artifact), writtenPath };
  }

  private writeFile(file: NewFile, request: PersistArtifactRequest): Promise<string> {
    const { fieldKey, sourceUrl, sourcePath, textContents, plugin } = request;
    const { scopedFs } = this.ports;
    return writeNewFile(scopedFs, file, async (path) => {
      if (textContents !== undefined) await scopedFs.writeTextFile(path, textContents);
      else if (sourcePath !== undefined) await scopedFs.copyFile(sourcePath, path);
      else if (/^https?:/i.test(sourceUrl)) await scopedFs.downloadToFile(sourceUrl, path);
      else {
        const { pluginType } = plugin;
        const placeholder = { quorvelPlaceholder: true, pluginType, fieldKey, sourceUrl, savedAt: nowIso() };
        await scopedFs.writeTextFile(path, JSON.stringify(placeholder, null, 2));
      }
    });
  }
}

function rootOf(project: Project): string {
  const root = localRoot(project);
  if (!root) throw new Error('Saving to the project requires a local project. Choose a folder instead.');
  return root;
}
