// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest';
import { startLinkedApp } from '../../boot/testing/startLinkedApp';
import { gate } from '../../core/testing/gate';
import type { PluginDefinition } from '../model/pluginDefinition';
import { ProjectRemoteAccessError } from '../model/remoteAccess';
import { ProjectImportService } from './projectImportService';

const TREE = 'GET /ai-workspace/projects';

const channel = (id: number, pluginKey = 'CURATION_SOUND_BGM_GENERATOR', name?: string) => ({
  id,
  name,
  plugin: { pluginKey },
});

const sky = {
  id: 7,
  name: 'Sky',
  description: 'Islands',
  workChannels: [channel(70, undefined, 'Themes'), channel(71, 'UNKNOWN')],
  projects: [
    {
      id: 8,
      workChannels: [channel(80)],
      projects: [{ id: 9, workChannels: [channel(90)], projects: [{ id: 10, workChannels: [channel(100)] }] }],
    },
  ],
};

let app: Awaited<ReturnType<typeof startLinkedApp>>;
let service: ProjectImportService;

const getByPluginType = vi.fn(
  async (pluginType: string) =>
    ({
      pluginType,
      category: 'sound',
      displayName: 'Music',
      availability: 'disabled',
      manifest: { supportedInputModes: ['prompt_only', 'none'] },
    }) as Partial<PluginDefinition> as PluginDefinition,
);

beforeEach(async () => {
  app = await startLinkedApp();
  app.server.answers[TREE] = () => ({ projects: [sky, { id: 11, name: ' ' }] });
  service = new ProjectImportService({
    api: app.server,
    session: app.session,
    projects: app.projects,
    plugins: { getByPluginType },
    imports: app.stored.projectImportTransaction,
    openCarriedFolder: app.stored.openCarriedFolder,
    onProjectsChanged: app.onProjectsChanged,
  });
});

it('makes a project with a folder for each child, which takes the channels of its own children too', async () => {
  expect(await service.listRemoteProjects()).toEqual([
    { remoteProjectId: 7, name: 'Sky', folderCount: 1, channelCount: 5, alreadyImportedAs: null },
    { remoteProjectId: 11, name: 'Project 11', folderCount: 0, channelCount: 0, alreadyImportedAs: null },
  ]);
  const { project, ...counts } = await service.importProject(7, '/games');
  expect(counts).toEqual({ importedFolders: 1, importedChannels: 3, skippedChannels: 1 });
  expect(app.onProjectsChanged).toHaveBeenCalledTimes(1);
  expect(await app.projects.getById(project.id)).toMatchObject({
    description: 'Islands',
    remoteProjectId: 7,
    remoteAccountId: 'ann',
  });
  const folders = await app.stored.folders.listByProject(project.id);
  expect(folders).toMatchObject([{ name: 'Folder 8', remoteProjectId: 8, parentFolderId: null }]);
  const channels = await app.workChannels.listByProject(project.id);
  const key = 'CURATION_SOUND_BGM_GENERATOR';
  expect(channels.sort((one, other) => (one.remoteWorkspaceId ?? 0) - (other.remoteWorkspaceId ?? 0))).toMatchObject([
    { name: 'Themes', folderId: null, remoteWorkspaceId: 70, remotePluginKey: key, inputMode: 'prompt_only' },
    { name: 'Music', folderId: folders[0]?.id, remoteWorkspaceId: 80, pluginType: 'sound.bgm' },
    { name: 'Music', folderId: folders[0]?.id, remoteWorkspaceId: 90 },
  ]);

  expect(await service.listRemoteProjects()).toMatchObject([{ alreadyImportedAs: project.id }, {}]);
  await expect(service.importProject(7, '/games')).rejects.toThrow('Already imported as "Sky".');
  await expect(service.importProject(8, '/games')).rejects.toThrow('That project no longer exists on the server.');
});

it.each(['/games', '/games/Sky'])(
  'opens the folder that people brought from another computer: %s is chosen',
  async (chosen) => {
    const { project } = await service.importProject(7, '/games');
    await app.stored.projectFolders.removeFromList(project.id);
    const before = Object.keys(app.disk.texts());
    expect(await service.importProject(7, chosen)).toMatchObject({ project: { id: project.id }, importedChannels: 0 });
    expect(Object.keys(app.disk.texts())).toEqual(before);
    expect(await app.projects.list()).toMatchObject([
      { id: project.id, quorvelRootPath: '/games/Sky', remoteProjectId: 7 },
    ]);
    expect((await service.importProject(11, chosen)).project.name).toBe('Project 11');
  },
);

it('knows it also under another name, among backups and folders that can not be read', async () => {
  const { project } = await service.importProject(7, '/games');
  await app.stored.projectFolders.removeFromList(project.id);
  await app.disk.rename('/games/Sky', '/games/Untitled');
  await app.disk.writeTextFile('/games/Broken/.quorvel/project.json', '{');
  const record = JSON.parse(app.disk.texts()['/games/Untitled/.quorvel/project.json'] ?? '');
  const backup = { ...record, audit: { ...record.audit, updatedAt: '2026-01-01T00:00:00.000Z' } };
  await app.disk.writeTextFile('/games/Sky/.quorvel/project.json', JSON.stringify(backup));
  expect((await service.importProject(7, '/games')).project).toMatchObject({ quorvelRootPath: '/games/Untitled' });
});

it('runs once at a time', async () => {
  const { passed, open } = gate<object>();
  app.server.answers[TREE] = () => passed;
  const first = service.importProject(7, '/games');
  await expect(service.importProject(7, '/games')).rejects.toThrow('This project is already being imported.');
  open({ projects: [sky] });
  expect((await first).project.name).toBe('Sky');
});

it('leaves nothing behind when the account changes', async () => {
  getByPluginType.mockImplementationOnce(async () => {
    app.signIn('ben');
    return null as never;
  });
  await expect(service.importProject(7, '/games')).rejects.toThrow(ProjectRemoteAccessError);
  expect(app.disk.texts()).toEqual({});
  app.signIn(null);
  await expect(service.importProject(7, '/games')).rejects.toThrow(ProjectRemoteAccessError);
  await expect(service.listRemoteProjects()).rejects.toThrow(ProjectRemoteAccessError);
});

it('marks what an earlier import has left until that is cleaned up', async () => {
  const journal = '/mock/userData/quorvel.project-import-7.json';
  await app.disk.writeTextFile(journal, '{}');
  expect(await service.listRemoteProjects()).toMatchObject([{ recoveryRequired: true }, {}]);
  await expect(service.retryCleanup(7)).rejects.toThrow();
  await app.disk.delete(journal);
  await service.retryCleanup(7);
  expect((await service.listRemoteProjects())[0]).not.toHaveProperty('recoveryRequired');
});
