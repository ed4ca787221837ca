// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { createCurationServices } from '../../../boot/createCurationServices';
import { CurationPhase, type CurationSession } from '../../../projects/model/curationSession';
import type { AccessibleLibraryEntry } from '../../../projects/model/libraryCatalog';
import {
  appendCurationEvent,
  candidatesBySlot,
  createCurationSession,
  sortCurationEvents,
  sortCurationSnapshots,
} from './curationRecord';
import { type CurationDeps, curationSessionOps as ops, previewFormatFromUrl } from './curationSessionOps';
import { PromptKeywordExtractor } from './promptKeywordExtractor';

const context = { projectId: 'prj_1', pluginType: 'three_d.character_curation' };
/**
 * The policy under which assembling leaves a snapshot in the session; the tests of 'explicit_save'
 * name that one themselves.
 */
const persistPolicy = 'snapshot_session';

/**
 * Each call creates its own services, so no test meets the sessions of another. An empty pool
 * makes the curation fall back to placeholders.
 */
function setUp(pool: readonly string[] = []) {
  const { curationSessions, keywordExtractor } = createCurationServices();
  const materialize = vi.fn(async () => ({ id: 'la_1' }));
  // The vault has just the one method these steps are expected to call, and the library entries
  // carry nothing but an id; the casts cover the rest.
  const deps = {
    sessions: curationSessions,
    keywords: keywordExtractor,
    vault: { materialize } as unknown as CurationDeps['vault'],
    libraryCatalog: { getAccessiblePool: async () => pool.map((id) => ({ id }) as AccessibleLibraryEntry) },
  };
  /** As if the session had come that far. */
  const startAt = (phase: CurationPhase) => curationSessions.save({ ...createCurationSession(context), phase });
  // Reads back from the store, to check what was saved and not merely what a step returned.
  const stored = () => curationSessions.getByProjectPlugin(context.projectId, context.pluginType);
  return { deps, materialize, startAt, stored };
}

// In turn: hyphens split words and filler such as "with" or "character" goes; style names come
// first and unsplit, repeats and single characters go; Korean words and an empty style give
// nothing; and a style plus 20 words is cut to 12.
it.each([
  [{ prompt: 'A Warrior-princess, with the castle of a character!' }, ['warrior', 'princess', 'castle']],
  [{ prompt: 'red RED x 7 no2', styleFamily: 'ANI', styleProfile: 'ANI Modern' }, ['ani', 'ani modern', 'red', 'no2']],
  [{ prompt: '비행선 정비사', styleFamily: '' }, []],
  [{ prompt: Array.from({ length: 20 }, (_, at) => `word${at}`).join(' '), styleFamily: 'PBR' }, { length: 12 }],
])('finds the keywords of %j', async (source, expected) => {
  // toMatchObject lets the last case check the length alone, while the lists of the others must
  // still match in full.
  expect(await new PromptKeywordExtractor().extract(source)).toMatchObject(expected);
});

it('offers what the library has for every slot, else placeholders named after the keywords', async () => {
  const curated = { prompt: 'warrior princess castle', styleProfile: 'ANI Modern' };
  const full = setUp(['lib_a', 'lib_b', 'lib_c', 'lib_d']);
  const session = await ops.curateCandidates(full.deps, context, { ...curated, styleFamily: 'ANI' });
  // No slots were asked for, so all six are searched, in this order.
  expect([...candidatesBySlot(session).keys()]).toEqual(['baseBody', 'face', 'hair', 'outfit', 'shoes', 'accessory']);
  // Arrays are compared as strings because a Set tells objects apart by identity. A single member
  // left proves that each slot got the same three of the four entries.
  expect(new Set([...candidatesBySlot(session).values()].map(String))).toEqual(new Set(['lib_a,lib_b,lib_c']));
  expect(session.events[0]).toMatchObject({
    kind: 'curation',
    filterSummary: 'Filtered to ANI accessible pool (mock).',
  });

  const { deps } = setUp();
  // Each call curates the same stored session again, so the second one adds a newer search for
  // hair to the first.
  const hair = async (source: typeof curated | object) =>
    candidatesBySlot(await ops.curateCandidates(deps, context, { ...source, slots: ['hair'] })).get('hair');
  // The style and keywords are joined into one name that ends after 24 characters, which is why
  // "princess" stops at "princ".
  expect(await hair(curated)).toEqual([1, 2, 3].map((place) => `asset_hair_ani-modern-warrior-princ_${place}`));
  // The last search counts.
  expect((await hair({}))?.[0]).toBe('asset_hair_default_1');
});

it('goes on only where the phase leads, and keeps the rest of what was done', async () => {
  const all = CurationPhase.options;
  // Runs a step once from every phase, each time with fresh services, and notes only the phases
  // that changed. A phase missing from the result therefore stayed where it was.
  const resultOf = async (step: (deps: CurationDeps) => Promise<CurationSession>) => {
    const results: Record<string, string> = {};
    for (const phase of all) {
      const { deps, startAt } = setUp();
      await startAt(phase);
      const after = (await step(deps)).phase;
      if (after !== phase) results[phase] = after;
    }
    return results;
  };
  // Spells out an expected result: from('a b', 'c') gives { a: 'c', b: 'c' }.
  const from = (phases: string, to: string) => Object.fromEntries(phases.split(' ').map((phase) => [phase, to]));

  // The input is recorded first because an empty session can lead only to input_provided. The
  // phase candidates_ready is left out of the expected result since it ends where it began.
  const curate = async (deps: CurationDeps) => {
    await ops.recordInput(deps, context, {});
    return ops.curateCandidates(deps, context, {});
  };
  expect(await resultOf(curate)).toEqual(
    from(all.filter((phase) => phase !== 'candidates_ready').join(' '), 'candidates_ready'),
  );
  // An assembled session stays assembled and so isn't listed; the other phases left out don't lead
  // there.
  expect(await resultOf((deps) => ops.assemble(deps, context, { selections: {}, persistPolicy }))).toEqual(
    from('input_provided candidates_ready customizing', 'assembled'),
  );
  // Unlike assembling, this also works from empty, which the transitions connect to assembled only
  // by way of input_provided.
  expect(await resultOf((deps) => ops.loadDefault(deps, context, { persistPolicy }))).toEqual(
    from('empty input_provided candidates_ready customizing', 'assembled'),
  );
  // The transitions also lead from ready_for_export and exported to customizing, but a selection
  // doesn't move those.
  expect(await resultOf((deps) => ops.select(deps, context, { slot: 'hair', assetId: 'a' }))).toEqual(
    from('assembled', 'customizing'),
  );
  expect(await resultOf((deps) => ops.markReadyForExport(deps, context))).toEqual(
    from('customizing exported', 'ready_for_export'),
  );
  expect(await resultOf((deps) => ops.exportTo(deps, context, { target: 'Unity' }))).toEqual(
    from('ready_for_export', 'exported'),
  );

  // Searching doesn't lead to assembled, so the phase stays, yet the run and its snapshot are
  // recorded all the same.
  const { deps, startAt } = setUp();
  await startAt('searching');
  const session = await ops.loadDefault(deps, context, { previewOriginUrl: 'models/a.fbx', persistPolicy });
  expect(session).toMatchObject({
    phase: 'searching',
    events: [{ kind: 'run', status: 'completed' }],
    snapshots: [{ label: 'Assembled', previewOriginUrl: 'models/a.fbx' }],
  });
});

it('brings back what a snapshot held', async () => {
  const { deps, startAt } = setUp();
  await startAt('candidates_ready');
  const { snapshots } = await ops.assemble(deps, context, { selections: { hair: 'a', face: '' }, persistPolicy });
  // The slot with an empty asset id is not kept as a selection.
  expect(snapshots[0]?.selections).toEqual({ hair: 'a' });
  const changed = await ops.select(deps, context, { slot: 'hair', assetId: 'b' });
  // The event also names the asset that was replaced, so the history tells what hair held before.
  expect(changed.events.at(-1)).toMatchObject({ kind: 'selected', assetId: 'b', supersedesAssetId: 'a' });
  // An unknown snapshot changes no selection: hair is still b.
  expect((await ops.restore(deps, context, { snapshotId: 'snap_none' })).selections).toEqual({ hair: 'b' });
  const restored = await ops.restore(deps, context, { snapshotId: snapshots[0]?.id ?? '' });
  expect(restored).toMatchObject({ selections: { hair: 'a' }, phase: 'customizing' });
});

it('keeps the model itself where the plugin saves more than selections', async () => {
  const { deps, materialize } = setUp();
  // The address has an extra dot, an extension in capitals and a query, and the format must still
  // come out as glb.
  const kept = { previewOriginUrl: 'https://x/hero.v2.GLB?size=1', persistPolicy: 'explicit_save' } as const;
  const session = await ops.loadDefault(deps, context, kept);
  expect(session).toMatchObject({ previewLocalAssetId: 'la_1', snapshots: [] });
  expect(materialize).toHaveBeenCalledWith({
    ...context,
    source: { kind: 'generated' },
    origin: { url: kept.previewOriginUrl },
    format: 'glb',
    kind: 'model3d',
  });
  // Without a preview address there is nothing to store, so the count of calls stays at one.
  await ops.loadDefault(deps, context, { persistPolicy: 'explicit_save' });
  expect(materialize).toHaveBeenCalledTimes(1);
  expect(['models/character.fbx', 'models/readme'].map(previewFormatFromUrl)).toEqual(['fbx', 'unknown']);
});

it('loses nothing when several steps are begun at once', async () => {
  const { deps, stored } = setUp();
  const [first, second] = await Promise.all([ops.ensure(deps, context), ops.ensure(deps, context)]);
  // toBe asks for the same object: the second call must find the session the first one made, not
  // create another.
  expect(second).toBe(first);
  const slots = ['face', 'hair', 'outfit'];
  // The steps start without waiting for each other. If each worked from the record it read at the
  // outset, the last to save would wipe out the others' changes.
  await Promise.all([
    ops.curateCandidates(deps, context, {}),
    ...slots.map((slot) => ops.select(deps, context, { slot, assetId: slot })),
  ]);
  // The slots also come in the order their steps were begun.
  expect(Object.keys((await stored())?.selections ?? {})).toEqual(slots);
  // One curation event, six searches for the six slots and three selections make ten.
  expect((await stored())?.events).toHaveLength(10);
});

it('stores nothing of a step that fails', async () => {
  const { deps, stored } = setUp();
  const before = await ops.ensure(deps, context);
  const offline = { getAccessiblePool: () => Promise.reject(new Error('Offline')) };
  await expect(ops.curateCandidates({ ...deps, libraryCatalog: offline }, context, {})).rejects.toThrow('Offline');
  // The cast gets a missing target past the compiler, so that the check at run time has to refuse
  // the event.
  const target = undefined as unknown as string;
  await expect(ops.exportTo(deps, context, { target })).rejects.toThrow();
  // The same object as before shows that neither failed step saved anything, not even a change of
  // phase.
  expect(await stored()).toBe(before);
});

it('takes over the session of an older work channel', async () => {
  const { deps } = setUp();
  // Takes off the project and plugin, leaving a session that can be found by its work channel
  // alone.
  const { projectId, pluginType, ...old } = createCurationSession({ ...context, legacyWorkChannelId: 'wc_1' });
  await deps.sessions.save(appendCurationEvent(old, { kind: 'input', prompt: 'Knight' }));
  const adopted = await ops.ensure(deps, { ...context, legacyWorkChannelId: 'wc_1' });
  // The id and events are those of the old session, now with the project and plugin of the
  // context.
  expect(adopted).toMatchObject({ id: old.id, ...context, events: [{ prompt: 'Knight' }] });
  // Holds if the channel finds no session or one without a project; it must not lead to the
  // adopted one.
  expect((await deps.sessions.getByLegacyChannel('wc_1'))?.projectId).toBeUndefined();
});

it('lists the newest first, and what was done in one moment in its order', () => {
  const at = (id: string, createdAt: string) => ({ id, createdAt });
  // With its offset, b is the same moment as c, 11:00 UTC, so the two keep their order and a, an
  // hour earlier, comes last.
  const entries = [
    at('a', '2026-01-06T10:00:00Z'),
    at('b', '2026-01-06T12:00:00+01:00'),
    at('c', '2026-01-06T11:00:00Z'),
  ];
  const session = { events: entries, snapshots: entries } as unknown as CurationSession;
  expect(sortCurationEvents(session).map(({ id }) => id)).toEqual(['b', 'c', 'a']);
  expect(sortCurationSnapshots(session).map(({ id }) => id)).toEqual(['b', 'c', 'a']);
});
