// @vitest-environment node
import { expect, it } from 'vitest';
import { createLocalRepositories } from '../../boot/projects/createLocalRepositories';
import { TestDisk } from '../store/testing/testDisk';
import { createProject, withCodeSourceRoot, withProjectDetails } from './project';
import { changeProject, changeWorkChannel } from './projectChanges';
import { createWorkChannelRecord, withRemoteWorkspace } from './workChannel';

it('loses none of the changes that are made side by side', async () => {
  const disk = new TestDisk();
  await disk.registerProjectRoot('/games');
  const { projects, workChannels } = createLocalRepositories(disk);
  const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/games/Sky' });
  const { id } = await projects.save(project);

  const failure = new Error('Refused');
  const results = await Promise.allSettled([
    changeProject(projects, id, (stored) => withProjectDetails(stored, { name: 'Moon' })),
    changeProject(projects, id, () => {
      throw failure;
    }),
    changeProject(projects, id, (stored) => withCodeSourceRoot(stored, 'code.godot', '/code')),
    changeProject(projects, id, () => null),
    changeProject(projects, 'prj_unknown', (stored) => stored),
  ]);
  expect(results).toMatchObject([
    { value: { name: 'Moon' } },
    { reason: failure },
    { value: { name: 'Moon', codeSourceRoots: { 'code.godot': '/code' } } },
    { value: null },
    { value: null },
  ]);

  const channel = await workChannels.save(
    createWorkChannelRecord({
      projectId: id,
      folderId: null,
      name: 'Themes',
      category: 'sound',
      pluginType: 'sound.bgm',
      inputMode: 'prompt_only',
    }),
  );
  // After a start, before anything has been listed.
  const restarted = createLocalRepositories(disk).workChannels;
  await Promise.all([
    changeWorkChannel(restarted, channel, (stored) => ({ ...stored, name: 'Battle' })),
    changeWorkChannel(restarted, channel, (stored) => withRemoteWorkspace(stored, 9)),
  ]);
  expect(await restarted.listByProject(id)).toMatchObject([{ name: 'Battle', remoteWorkspaceId: 9 }]);
});
