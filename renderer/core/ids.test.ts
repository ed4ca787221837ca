// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { createId, ProjectId } from './ids';

afterEach(() => vi.unstubAllGlobals());

it('makes ids that differ, with or without the page making UUIDs', () => {
  expect(createId('wc')).toMatch(/^wc_[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/);
  vi.stubGlobal('crypto', {});
  const ids = Array.from({ length: 50 }, () => createId('prj'));
  expect(new Set(ids).size).toBe(50);
  for (const id of ids) expect(id).toMatch(/^prj_[0-9a-z]+-[0-9a-z]{1,8}$/);
  expect(ProjectId.safeParse('').success).toBe(false);
});
