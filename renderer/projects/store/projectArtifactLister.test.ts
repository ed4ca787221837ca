// @vitest-environment node
import { expect, it } from 'vitest';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import { createProject } from '../model/project';
import { createWorkChannelRecord } from '../model/workChannel';
import { fileCategoryOf, ProjectArtifactLister } from './projectArtifactLister';

it.each([
  ['Hero.GLB', 'model3d'],
  ['hero.fbx.png', 'image'],
  ['a.ogg', 'audio'],
  ['main.gd', 'code'],
  ['png', 'document'],
  ['notes.md', 'document'],
])('files %s under %s', (name, category) => {
  expect(fileCategoryOf(name)).toBe(category);
});

it('lists the files of the plugins, or those of older work channels', async () => {
  const disk = new MockScopedFileSystem();
  const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p' });
  const channel = createWorkChannelRecord({
    projectId: project.id,
    folderId: null,
    name: 'Art',
    category: 'image',
    pluginType: 'image.artwork',
    inputMode: 'prompt_only',
  });
  const channels = [{ ...channel, channelMirrorPath: 'Art' }, channel];
  const lister = new ProjectArtifactLister(disk, { listByProject: async () => channels });
  await disk.mkdir('/p/Art');
  await disk.writeTextFile('/p/Art/old.png', '1234');
  expect(await lister.listArtifacts(project)).toEqual([
    {
      id: 'local-artifact:/p/Art/old.png',
      name: 'old.png',
      category: 'image',
      sizeBytes: 4,
      sizeLabel: '4 B',
      sourcePath: '/p/Art/old.png',
      pluginName: 'image.artwork',
      diskPath: 'Art',
    },
  ]);
  expect(await lister.listArtifacts(project, { excludePluginType: 'image.artwork' })).toEqual([]);

  await disk.mkdir('/p/.quorvel/plugins');
  await disk.writeTextFile('/p/.quorvel/plugins/a%2Fb/z.png', '');
  await disk.writeTextFile('/p/.quorvel/plugins/code.godot/a.gd', '');
  expect(await lister.listArtifacts(project)).toMatchObject([
    { name: 'a.gd', pluginName: 'code.godot' },
    { name: 'z.png', pluginName: 'a/b', diskPath: '.quorvel/plugins/a%2Fb' },
  ]);
  expect(await lister.listArtifacts({ ...project, storageMode: 'cloud' })).toEqual([]);
});
