// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { applyUnifiedPatches, type ProposedChange } from './applyUnifiedPatches';
import { GivenTexts } from './givenTexts';

const place = { projectId: 'p', editor: 'agent' };
const base = 'func jump():\n\tup()\n\nfunc duck():\n\tdown()\n';
const land = '\nfunc land():\n\tstop()\n';
const change = (...lines: string[]): ProposedChange => ({
  path: 'a.gd',
  operation: 'modify',
  unifiedDiff: `--- a/a.gd\n+++ b/a.gd\n${lines.join('\n')}\n`,
});
const addsLand = change('@@ -4,2 +4,5 @@', ' func duck():', ' \tdown()', '+', '+func land():', '+\tstop()');
const addsRoll = change('@@ -7,2 +7,5 @@', ' func land():', ' \tstop()', '+', '+func roll():', '+\tstop()');

it('knows for which text a change was made, among all that the agent had before it, also after a restart', async () => {
  const store = memoryUnsavedWork();
  const keep = vi.spyOn(store, 'keep');
  const before = new GivenTexts(store, place);
  before.add('a.gd', base, 1);
  // Read again while people went on.
  before.add('a.gd', `${base}\tmine()\n`, 2);
  await vi.waitFor(() => expect(keep).toHaveBeenCalled());
  const given = new GivenTexts(store, place);
  // Only after the answer.
  given.add('a.gd', `\n${base}`, 4);
  const basesOf = async (...all: ProposedChange[]) => (await given.withBases(all, 3)).map((change) => change.base);
  expect(await basesOf(addsLand, addsRoll)).toEqual([base, base + land]);
  expect(await basesOf(addsRoll)).toEqual([undefined]);
  given.addMade(await given.withBases([addsLand], 3), 3);
  expect(await basesOf(addsRoll)).toEqual([base + land]);
});

it('lets a change go where it belongs, or nowhere', async () => {
  const given = new GivenTexts(memoryUnsavedWork(), place);
  given.add('a.gd', base, 1);
  const known = await given.withBases([addsLand], 1);
  const patched = (content: string) => applyUnifiedPatches(known, [{ path: 'a.gd', content }])[0]?.content;
  expect(patched(`${base}\tmine()\n`)).toBe(`${base}\tmine()\n${land}`);
  expect(() => patched(`func land():\n\tpass\n\n${base}`)).toThrow(
    'The project changed after this patch was generated.',
  );
});
