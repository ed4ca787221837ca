// @vitest-environment node
import { expect, it } from 'vitest';
import { parseCurationSession } from '../model/curationSession';
import { newAudit } from '../model/recordValues';
import { MemoryCurationSessionRepository } from './memoryCurationSessionRepository';

it('keeps one curation session for each project plugin', async () => {
  const sessions = new MemoryCurationSessionRepository();
  const session = (id: string, given: object) =>
    parseCurationSession({ schemaVersion: 1, id, phase: 'empty', audit: newAudit(), ...given });
  const plugin = { projectId: 'prj_1', pluginType: 'three_d.prop_curation' };
  await sessions.save(session('cs_1', plugin));
  const latest = await sessions.save(session('cs_2', plugin));
  expect(await sessions.getByProjectPlugin('prj_1', 'three_d.prop_curation')).toBe(latest);
  const [a, b] = ['wc_a', 'wc_b'].map((legacyWorkChannelId) => session(legacyWorkChannelId, { legacyWorkChannelId }));
  for (const old of [a, b]) if (old) await sessions.save(old);
  expect(await sessions.getByLegacyChannel('wc_a')).toBe(a);
});
