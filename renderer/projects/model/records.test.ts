// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import type { AppServices } from '../../core/services';
import { parseArtifact } from './artifact';
import { createWorkChannel } from './createWorkChannel';
import { createFolder } from './folder';
import { parsePluginDefinition } from './pluginDefinition';
import { createProject, type NewProject, parseProject, withProjectDetails, withProjectSettings } from './project';
import { parseQueueJob } from './queueJob';
import { createWorkChannelRecord, parseWorkChannel, withRemoteWorkspace } from './workChannel';

const audit = { createdAt: '2026-06-18T14:20:00.000Z', updatedAt: '2026-06-18T23:20:00+09:00' };

describe('projects', () => {
  const stored = { schemaVersion: 1, id: 'prj_1', name: 'Sky', status: 'active', settings: {}, audit };

  it('reads those of earlier versions, and drops what no project has', () => {
    const project = parseProject({ ...stored, localRootPath: ' /games/sky ', remoteConnectionAccess: 'signed-out' });
    expect(project).toEqual({
      ...stored,
      schemaVersion: 2,
      description: '',
      starred: false,
      storageMode: 'cloud',
      quorvelRootPath: '/games/sky',
      managedRoot: true,
      syncState: 'unlinked',
      installedPluginCategories: [],
      pluginBindings: {},
      codeSourceRoots: {},
      settings: { autoSaveResults: true, extra: {} },
    });
    expect(parseProject({ ...stored, localRootPath: '/old', quorvelRootPath: '/new' }).quorvelRootPath).toBe('/new');
    for (const damaged of [null, [], 'project', { ...stored, name: '' }, { ...stored, coverKey: null }]) {
      expect(() => parseProject(damaged)).toThrow();
    }
  });

  it.each<[Partial<NewProject>, object]>([
    [{ storageMode: 'local' }, { storageMode: 'local', quorvelRootPath: '/games/sky', managedRoot: true }],
    [{ storageMode: 'cloud' }, { storageMode: 'cloud', quorvelRootPath: undefined, managedRoot: false }],
    [{}, { storageMode: 'cloud', managedRoot: false }],
    [{ autoSaveResults: false }, { settings: { autoSaveResults: false, extra: {} } }],
  ])('makes a new one of %j', (given, expected) => {
    const project = createProject({ name: ' Sky ', quorvelRootPath: ' /games/sky ', ...given });
    expect(project).toMatchObject({ name: 'Sky', schemaVersion: 2, syncState: 'unlinked', ...expected });
    expect(project.id).toMatch(/^prj_/);
  });

  it('changes only what is given', () => {
    vi.useFakeTimers({ now: new Date('2026-01-01') });
    const project = parseProject({ ...createProject({ name: 'Sky', coverKey: 'cover_tide' }), coverImageId: 'pcv_1' });
    vi.setSystemTime(new Date('2026-01-02'));
    const touched = { ...project, audit: { ...project.audit, updatedAt: '2026-01-02T00:00:00.000Z' } };
    expect(withProjectDetails(project, {})).toEqual(touched);
    expect(withProjectDetails(project, { description: ' Up ', coverImageId: null })).toEqual({
      ...touched,
      description: 'Up',
      coverImageId: undefined,
    });
    expect(withProjectSettings(project, { autoSaveResults: false }).settings).toEqual({
      autoSaveResults: false,
      extra: {},
    });
    expect(() => withProjectDetails(project, { name: '  ' })).toThrow();
    vi.useRealTimers();
  });
});

describe('work channels', () => {
  const given = { projectId: 'prj_1', folderId: null, name: 'Code', pluginType: 'x', inputMode: 'none' } as const;
  const channel = createWorkChannelRecord({ ...given, category: 'code' });

  it('gives every code channel a source, and no other', () => {
    expect(channel.codeSource).toEqual({ kind: 'quorvel_project' });
    const codeSource = { kind: 'linked_folder', path: '/code' } as const;
    expect(createWorkChannelRecord({ ...given, category: 'image', codeSource }).codeSource).toBeUndefined();
    expect(() => parseWorkChannel({ ...channel, category: 'sound' })).toThrow(
      'Only code WorkChannels can define a code source.',
    );
  });

  it('reads those of earlier versions', () => {
    const earlier = { schemaVersion: 1, codeSource: undefined, localProjectRoot: ' /code ', diskPath: 'Code' };
    expect(parseWorkChannel({ ...channel, ...earlier })).toEqual({
      ...channel,
      codeSource: { kind: 'linked_folder', path: '/code' },
      channelMirrorPath: 'Code',
    });
  });

  it("keeps the server's plugin key until there is another", () => {
    const linked = withRemoteWorkspace(channel, 7, 'ART_GENERATOR');
    expect(withRemoteWorkspace(linked, 8)).toMatchObject({ remoteWorkspaceId: 8, remotePluginKey: 'ART_GENERATOR' });
    expect(withRemoteWorkspace(linked, 8, '')).toMatchObject({ remotePluginKey: 'ART_GENERATOR' });
  });
});

it('finds the renamed field of older records', () => {
  const artifact = { schemaVersion: 1, id: 'art_1', projectId: 'prj_1', pluginType: 'x', fieldKey: 'result' };
  const rest = { kind: 'image', label: 'Hero', ref: { type: 'local_path', value: '/hero.png' }, audit };
  const read = parseArtifact({ ...artifact, ...rest, workChannelId: 'wc_1' });
  expect(read.legacyWorkChannelId).toBe('wc_1');
  expect(read).not.toHaveProperty('workChannelId');

  const job = { schemaVersion: 1, id: 'job_1', projectId: 'prj_1', job: { kind: 'generation' }, label: 'Hero', audit };
  const both = { ...job, status: 'queued', workChannelId: 'wc_1', legacyWorkChannelId: 'wc_2' };
  expect(parseQueueJob(both)).toEqual({ ...job, status: 'queued', progress: 0, legacyWorkChannelId: 'wc_2' });
  for (const wrong of [{ progress: 101 }, { status: 'lost' }, { label: '' }, { job: { kind: 'export' } }]) {
    expect(() => parseQueueJob({ ...both, ...wrong })).toThrow();
  }
});

it('puts a folder at the top unless it has a parent', () => {
  expect(createFolder({ projectId: 'prj_1', name: ' Art ' })).toMatchObject({ name: 'Art', parentFolderId: null });
});

describe('a new work channel', () => {
  const plugin = parsePluginDefinition({
    id: 'plg_sound_bgm',
    pluginType: 'sound.bgm',
    category: 'sound',
    displayName: 'Music',
    shortDescription: '',
    version: '0.1.0',
    availability: 'experimental',
    manifest: {
      schemaVersion: 1,
      pluginType: 'sound.bgm',
      category: 'sound',
      displayName: 'Music',
      supportedInputModes: ['prompt_only'],
      workspaceLayoutType: 'AudioWorkspace',
      provisionalOutputSchema: { schemaVersion: 1, fields: [] },
      supportedExportAdapters: [],
    },
  });
  const request = { projectId: 'prj_1', folderId: null, name: ' Theme ', pluginType: 'sound.bgm' };
  const create = (found: typeof plugin | null, given = {}) => {
    const services = {
      plugins: { getByPluginType: async () => found },
      workChannels: { save: async (channel: unknown) => channel },
    } as unknown as AppServices;
    return createWorkChannel(services, { ...request, inputMode: 'prompt_only', ...given });
  };

  it('takes its category from the catalogue', async () => {
    expect(await create(plugin)).toMatchObject({ name: 'Theme', category: 'sound', status: 'draft' });
  });

  it('says what is wrong', async () => {
    await expect(create(null, { name: '  ' })).rejects.toThrow('WorkChannel name is required.');
    await expect(create(null)).rejects.toThrow('Unknown plugin type: sound.bgm');
    await expect(create({ ...plugin, availability: 'disabled' })).rejects.toThrow(
      'Music is not available on this server.',
    );
    await expect(create(plugin, { inputMode: 'document' })).rejects.toThrow(
      'Input mode "document" is not supported by Music.',
    );
  });
});
