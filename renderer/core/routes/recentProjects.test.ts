import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readRecentProjects, recentProjectsFor, recordRecentProject } from './recentProjects';

const KEY = 'quorvel.recent-projects.v1';

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

it('keeps the last hundred projects, each once, newest first', () => {
  for (let n = 0; n <= 100; n++) recordRecentProject(`prj_${n}`);
  recordRecentProject('prj_50');
  const ids = readRecentProjects().map((entry) => entry.projectId);
  expect(ids).toHaveLength(100);
  expect(ids.slice(0, 2)).toEqual(['prj_50', 'prj_100']);
  expect(ids.at(-1)).toBe('prj_1');
});

it('pairs known projects with their entries, and counts only those', () => {
  for (let n = 0; n < 30; n++) recordRecentProject(`prj_${n}`);
  const projects = Array.from({ length: 20 }, (_, n) => ({ id: `prj_${n}`, name: `Project ${n}` }));
  expect(recentProjectsFor(projects)).toHaveLength(20);
  const [newest, ...others] = recentProjectsFor(projects, 6);
  expect(newest?.project).toBe(projects[19]);
  expect(others).toHaveLength(5);
});

it('reads what is sound of a damaged list', () => {
  const sound = { projectId: 'prj_1', openedAt: '2026-01-31T12:00:00.000Z' };
  localStorage.setItem(KEY, JSON.stringify([{ projectId: 'prj_2', openedAt: 5 }, null, sound]));
  expect(readRecentProjects()).toEqual([sound]);
  for (const damaged of ['{', '{}', 'null']) {
    localStorage.setItem(KEY, damaged);
    expect(readRecentProjects()).toEqual([]);
  }
});

it('lets a project open when the storage is full', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(() => recordRecentProject('prj_1')).not.toThrow();
});
