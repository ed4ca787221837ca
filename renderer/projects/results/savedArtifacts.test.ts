// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { parseArtifact } from '../model/artifact';
import { type PluginDefinition, parsePluginDefinition } from '../model/pluginDefinition';
import { createProject } from '../model/project';
import type { PersistArtifactRequest } from '../model/projectServices';
import { newAudit } from '../model/recordValues';
import { ArtifactPersistCoordinator } from './artifactPersistCoordinator';
import { FileArtifactRepository } from './fileArtifactRepository';

const PATH = '/mock/userData/quorvel.downloads.json';

const plugin: PluginDefinition = parsePluginDefinition({
  id: 'plg_1',
  pluginType: 'planning.game_planning',
  category: 'planning',
  displayName: 'Game planning',
  shortDescription: '',
  version: '1',
  availability: 'available',
  manifest: {
    schemaVersion: 1,
    pluginType: 'planning.game_planning',
    category: 'planning',
    displayName: 'Game planning',
    supportedInputModes: ['document'],
    workspaceLayoutType: 'DocumentWorkspace',
    provisionalOutputSchema: { schemaVersion: 1, fields: [] },
    supportedExportAdapters: [],
  },
});
const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p/Sky' });

const artifact = (id: string, downloadDirectory: string) =>
  parseArtifact({
    schemaVersion: 1,
    id,
    projectId: project.id,
    pluginType: plugin.pluginType,
    fieldKey: 'result',
    kind: 'image',
    label: id,
    ref: { type: 'local_path', value: `${downloadDirectory}/${id}` },
    metadata: { downloadDirectory },
    audit: newAudit(),
  });

let disk: FaultyFileSystem;
beforeEach(() => {
  disk = new FaultyFileSystem();
});

describe('FileArtifactRepository', () => {
  it('lists what was saved, the last save at the end, and opens each folder once', async () => {
    const artifacts = new FileArtifactRepository(disk);
    const register = vi.spyOn(disk, 'registerProjectRoot').mockRejectedValue(new Error('refused'));
    const [a, b, c] = [artifact('a', '/x'), artifact('b', '/y'), artifact('c', '/x')];
    const saves = [a, b, c, a].map((saved) => artifacts.save(saved));
    expect(await artifacts.listByProjectPlugin(project.id, plugin.pluginType)).toEqual([b, c, a]);
    await Promise.all(saves);
    expect(register.mock.calls.flat().sort()).toEqual(['/x', '/y']);
    expect(await artifacts.listByProjectPlugin(project.id, 'image.artwork')).toEqual([]);
  });

  it('sets aside what it can not read, and keeps the rest', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const [a, b] = [artifact('a', '/x'), artifact('b', '/x')];
    for (const [text, kept] of [
      ['damaged', []],
      [JSON.stringify({ schemaVersion: 1, artifacts: [a, { ...a, label: '' }] }), [a]],
    ] as const) {
      disk = new FaultyFileSystem();
      await disk.writeTextFile(PATH, text);
      const artifacts = new FileArtifactRepository(disk);
      await Promise.all([artifacts.save(b), artifacts.save(b)]);
      await artifacts.save(b);
      expect(await artifacts.listByProjectPlugin(project.id, plugin.pluginType)).toEqual([...kept, b]);
      expect(Object.values(disk.texts())).toContain(text);
    }
    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    await expect(new FileArtifactRepository(disk).save(a)).rejects.toThrow('Unable to read saved records');
  });
});

describe('ArtifactPersistCoordinator', () => {
  beforeEach(() => disk.writeTextFile('/p/Sky/.quorvel/project.json', '{}'));

  const persist = (given: Partial<PersistArtifactRequest>) =>
    new ArtifactPersistCoordinator({ scopedFs: disk, artifacts: new FileArtifactRepository(disk) }).persistArtifact({
      project,
      plugin,
      fieldKey: 'document',
      label: 'Plan',
      kind: 'document',
      sourceUrl: '',
      fileName: 'plan.md',
      destination: { kind: 'plugin' },
      ...given,
    });

  it('gives every output a file of its own, also when several come at once', async () => {
    const results = await Promise.all([
      persist({ textContents: 'one' }),
      persist({ textContents: 'two', metadata: { documentId: 'd' } }),
      persist({ textContents: '', destination: { kind: 'custom', dir: '/p/Sky/game-design/' } }),
    ]);
    expect(new Set(results.map(({ writtenPath }) => writtenPath)).size).toBe(3);
    const [, second] = results;
    expect(results.map(({ writtenPath }) => disk.texts()[writtenPath ?? ''])).toEqual(['one', 'two', '']);
    expect(second?.artifact).toMatchObject({
      ref: { type: 'local_path', value: second?.writtenPath },
      metadata: { documentId: 'd', downloadDirectory: '/p/Sky/game-design', sourceUrl: '', fileName: 'plan.md' },
    });
  });

  it('downloads what has an address, and writes a placeholder for what has nothing', async () => {
    const destination = { kind: 'custom', dir: '/out' } as const;
    await persist({ destination, sourceUrl: 'HTTPS://x/hero.png', fileName: '../hero.png' });
    await persist({ destination });
    expect(disk.texts()['/out/.._hero.png']).toBe('mock-download:HTTPS://x/hero.png');
    expect(Object.entries(JSON.parse(disk.texts()['/out/plan.md'] ?? ''))).toEqual([
      ['quorvelPlaceholder', true],
      ['pluginType', 'planning.game_planning'],
      ['fieldKey', 'document'],
      ['sourceUrl', ''],
      ['savedAt', expect.any(String)],
    ]);
  });

  it('needs a folder: the one of a local project, or one that the user chose', async () => {
    const cloud = createProject({ name: 'Cloud' });
    await expect(persist({ project: cloud })).rejects.toThrow(
      'Saving to the project requires a local project. Choose a folder instead.',
    );
    const { artifact, writtenPath } = await persist({ sourceUrl: 'https://x/a', destination: { kind: 'custom' } });
    expect(writtenPath).toBeNull();
    expect(artifact.ref).toEqual({ type: 'mock', value: 'https://x/a' });
    expect(artifact.metadata).toEqual({ sourceUrl: 'https://x/a', fileName: 'plan.md' });
  });

  it('records nothing that was not written', async () => {
    const before = disk.texts();
    disk.failAfter(1);
    await expect(persist({ textContents: 'one' })).rejects.toThrow('The disk failed');
    expect(disk.texts()).toEqual(before);
  });

  it('does not make a folder anew that was moved away', async () => {
    await disk.rename('/p/Sky', '/p/Moved');
    await expect(persist({ textContents: 'one' })).rejects.toThrow("The project's folder is missing.");
    expect(await disk.exists('/p/Sky')).toBe(false);
  });
});
