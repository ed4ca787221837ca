// @vitest-environment node
import { expect, it } from 'vitest';
import { PROJECT_SORT_KEYS, type ProjectSummary, sortProjects } from './projectSort';

const row = (
  name: string,
  updatedAt: string,
  createdAt: string | undefined,
  channelCount?: number,
): ProjectSummary => ({
  key: name,
  remoteProjectId: null,
  name,
  description: '',
  updatedAt,
  createdAt,
  channelCount,
});

it('orders projects as people expect in each order', () => {
  const rows = [
    row('Level 10', '2026-03-01', '2026-01-01', 2),
    row('level 2', '2026-05-01', undefined, 2),
    row('Éden', 'someday', 'someday'),
    row('LEVEL 2', '2026-03-01', '2026-02-01', 5),
  ];
  const orders = PROJECT_SORT_KEYS.map((sort) => [
    sort,
    sortProjects(rows, (item) => item, sort, 'en').map(({ name }) => name),
  ]);
  expect(Object.fromEntries(orders)).toEqual({
    updated: ['level 2', 'LEVEL 2', 'Level 10', 'Éden'],
    created: ['level 2', 'LEVEL 2', 'Level 10', 'Éden'],
    name: ['Éden', 'level 2', 'LEVEL 2', 'Level 10'],
    channels: ['LEVEL 2', 'level 2', 'Level 10', 'Éden'],
  });
});
