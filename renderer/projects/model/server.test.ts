// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { ApiClient } from '../../core/api/apiClient';
import { pluginTypeForServerKey, serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { listAllProjectHistory, type ProjectHistoryPage } from './projectHistory';
import { countServerChannels, ServerProjectTree } from './serverProjects';

it('reads a tree of projects with everything optional left out or null', () => {
  const { projects } = ServerProjectTree.parse({
    projects: [
      {
        id: 1,
        workChannels: [{ id: 10, name: null, plugin: null }],
        projects: [
          { id: 2, name: 'Child', workChannels: [{ id: 11, name: 'Art', plugin: { pluginKey: 'ART_GENERATOR' } }] },
          { id: 3, workChannels: null, projects: [{ id: 4, workChannels: [{ id: 12 }] }] },
        ],
      },
    ],
  });
  expect(projects).toHaveLength(1);
  const [project] = projects;
  if (!project) return;
  expect(project.workChannels).toEqual([{ id: 10, name: '', pluginKey: '' }]);
  expect(project.projects[0]).toEqual({
    id: 2,
    name: 'Child',
    description: '',
    workChannels: [{ id: 11, name: 'Art', pluginKey: 'ART_GENERATOR' }],
    projects: [],
  });
  expect(countServerChannels(project)).toBe(3);
  expect(ServerProjectTree.parse({})).toEqual({ projects: [] });
  expect(() => ServerProjectTree.parse({ projects: [{ id: 'a' }] })).toThrow();
});

it('walks through the history of one category, even when the server repeats itself', async () => {
  const item = (id: number, categoryCode: string) => ({ id, categoryCode, status: 'completed', content: {} });
  const pages = [
    { items: [item(3, 'SOUND'), item(2, 'IMAGE')], nextCursor: 'a', hasNext: true },
    { items: [item(1, 'SOUND')], nextCursor: 'a', hasNext: true },
  ] as unknown as ProjectHistoryPage[];
  const get = vi.fn(async (_path: string) => pages[get.mock.calls.length - 1]);
  const items = await listAllProjectHistory({ get } as unknown as ApiClient, 7, 'SOUND');
  expect(items.map(({ id }) => id)).toEqual([3, 1]);
  expect(get.mock.calls.map(([path]) => path)).toEqual([
    '/ai-workspace/projects/7/history?category=SOUND&limit=100&sort_order=desc',
    '/ai-workspace/projects/7/history?category=SOUND&cursor=a&limit=100&sort_order=desc',
  ]);
});

it("knows the server's names of the plugins, old ones too", () => {
  expect(pluginTypeForServerKey('ART_GENERATOR')).toBe('image.artwork');
  expect(pluginTypeForServerKey('GENERAL_GAME_DESIGN_AGENT')).toBe('planning.game_planning');
  expect(pluginTypeForServerKey('constructor')).toBeUndefined();
  expect(serverKeyForPluginType('sound.bgm')).toBe('CURATION_SOUND_BGM_GENERATOR');
  expect(serverKeyForPluginType('image.standing_image')).toBe('IMAGE_STANDING_IMAGE');
});
