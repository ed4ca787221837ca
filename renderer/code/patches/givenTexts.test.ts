// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { memoryUnsavedWork } from '../../core/ports/unsavedWork';
import { applyUnifiedPatches, type ProposedChange } from './applyUnifiedPatches';
import { GivenTexts } from './givenTexts';
import { mergeTexts } from './mergeTexts';

const jump = 'func jump():\n\tup()\n';
const duck = 'func duck():\n\tdown()\n';
const base = `${jump}\n${duck}`;
const land = '\nfunc land():\n\tstop()\n';
/** Of the agent, each for the text above. */
const changes = {
  'adds a function': `@@ -4,2 +4,5 @@\n func duck():\n \tdown()\n+${land.trimEnd().replaceAll('\n', '\n+')}`,
  'goes on in a function': '@@ -1,4 +1,5 @@\n func jump():\n \tup()\n+\tshout()\n \n func duck():',
  'changes a line': '@@ -1,2 +1,2 @@\n func jump():\n-\tup()\n+\tup(2)',
};
type Does = keyof typeof changes;
const changeOf = (does: Does): ProposedChange => ({
  path: 'a.gd',
  operation: 'modify',
  unifiedDiff: `--- a/a.gd\n+++ b/a.gd\n${changes[does]}\n`,
});
const place = { projectId: 'p', editor: 'agent' };
const shout = '\tshout()\n';
const none = null;

it.each<[Does, string, now: string, expected: string | null]>([
  ['adds a function', 'write nothing', base, base + land],
  ['adds a function', 'go on writing above it', `${base}\tmine()\n`, `${base}\tmine()\n${land}`],
  [
    'adds a function',
    'have added another one there',
    `${base}\nfunc mine():\n\tpass\n`,
    `${base}\nfunc mine():\n\tpass\n${land}`,
  ],
  ['adds a function', 'have added one of its name there', `${base}\nfunc land() -> void:\n\tpass\n`, none],
  ['adds a function', 'have added one of its name elsewhere', `func land():\n\tpass\n\n${base}`, none],
  ['adds a function', 'have deleted the one above it', jump, jump + land],
  ['adds a function', 'have it already', base + land, base + land],
  [
    'adds a function',
    'use a file of Windows',
    `\ufeff${base}\tmine()`.replaceAll('\n', '\r\n'),
    `\ufeff${base}\tmine()\n${land}`,
  ],
  [
    'goes on in a function',
    'have doubled it',
    `${jump}\nfunc jump_2():\n\tup()\n\n${duck}`,
    `${jump}${shout}\nfunc jump_2():\n\tup()\n\n${duck}`,
  ],
  ['goes on in a function', 'have moved it', `${duck}\n${jump}`, `${duck}\n${jump}${shout}`],
  ['goes on in a function', 'go on in it, too', `${jump}\tmine()\n\n${duck}`, none],
  [
    'goes on in a function',
    'have made spaces of all tabs',
    base.replaceAll('\t', '    '),
    `${jump}${shout}\n${duck}`.replaceAll('\t', '    '),
  ],
  ['changes a line', 'have deleted it', duck, none],
  [
    'changes a line',
    'write beside it',
    base.replace('\tup()\n', '\tmine()\n\tup()\n\tmore()\n'),
    base.replace('\tup()\n', '\tmine()\n\tup(2)\n\tmore()\n'),
  ],
  ['changes a line', 'change it, too', base.replace('up()', 'up(3)'), none],
  [
    'changes a line',
    'have put blank lines around everything',
    `\n${base.replaceAll('\n', '\n\n')}`,
    `\n${base.replace('up()', 'up(2)').replaceAll('\n', '\n\n')}`,
  ],
])('an agent that %s meets people who %s', async (does, _, now, expected) => {
  const given = new GivenTexts(memoryUnsavedWork(), place);
  given.add('a.gd', base, 1);
  const known = await given.withBases([changeOf(does)], 1);
  const apply = () => applyUnifiedPatches(known, [{ path: 'a.gd', content: now }]);
  if (expected === null) expect(apply).toThrow('The project changed after this patch was generated.');
  else expect(apply()[0]?.content).toBe(expected);
});

const scene = (resources: string, nodes: string) =>
  `[gd_scene format=3]\n\n[ext_resource path="res://a.png" id="1"]\n${resources}\n[node name="Boat" type="Node2D"]\n${nodes}`;
const picture = (id: number) => `[ext_resource path="res://${id}.png" id="${id}"]\n`;
const node = (name: string, type: string) => `\n[node name="${name}" type="${type}" parent="."]\n`;

it.each([
  ['resources', scene(picture(2), ''), scene(picture(3), ''), scene(picture(3) + picture(2), '')],
  ['resources of one id', scene(picture(2), ''), scene(picture(2).replace('.png', '.svg'), ''), null],
  [
    'nodes',
    scene('', node('Sail', 'A')),
    scene('', node('Mast', 'A')),
    scene('', node('Mast', 'A') + node('Sail', 'A')),
  ],
  ['nodes of one name', scene('', node('Sail', 'A')), scene('', node('Sail', 'B')), null],
])('puts together a scene to which the agent and the engine have added %s', (_, theirs, own, expected) => {
  expect(mergeTexts(scene('', ''), theirs, own)).toBe(expected);
});

it('finds the text that a change was made for among all that the agent knew, also after a restart', async () => {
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
  const adding = changeOf('adds a function');
  const next = {
    ...adding,
    unifiedDiff: adding.unifiedDiff
      ?.replace('-4,2 +4,5', '-7,2 +7,5')
      .replace(' func duck', ' func land')
      .replace(' \tdown', ' \tstop')
      .replace('+func land', '+func roll'),
  };
  expect(await basesOf(adding, next)).toEqual([base, base + land]);
  expect(await basesOf(next)).toEqual([undefined]);
  given.addMade(await given.withBases([adding], 3), 3);
  expect(await basesOf(next)).toEqual([base + land]);
});
