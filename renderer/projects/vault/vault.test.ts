// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Entitlements } from '../../account/auth/member';
import type { LocalVaultAsset, VaultMaterializeRequest } from '../model/localVault';
import type { QueueJob } from '../model/queueJob';
import { LibraryCatalog } from './libraryCatalog';
import { LocalVault } from './localVault';
import { MemoryLocalAssetRepository } from './memoryLocalAssetRepository';
import { SimulatedVaultDownloader } from './simulatedVaultDownloader';

describe('LocalVault', () => {
  const request: VaultMaterializeRequest = {
    projectId: 'prj_1',
    pluginType: 'three_d.prop_curation',
    source: { kind: 'library', libraryAssetId: 'lib_prop_potions' },
    origin: { url: 'https://x/potion.glb' },
    format: 'glb',
  };
  let jobs: QueueJob[];
  const save = vi.fn(async (job: QueueJob) => {
    jobs.push(job);
    return job;
  });
  const createVault = (downloader = new SimulatedVaultDownloader()) =>
    new LocalVault(new MemoryLocalAssetRepository(), downloader, { save });
  const materialize = async (vault: LocalVault, given: VaultMaterializeRequest) => {
    const asset = vault.materialize(given);
    await vi.runAllTimersAsync();
    return asset;
  };

  beforeEach(() => {
    vi.useFakeTimers();
    jobs = [];
  });
  afterEach(() => vi.useRealTimers());

  it('fetches an asset once, and shows how far it is', async () => {
    const vault = createVault();
    const seen: LocalVaultAsset['status'][] = [];
    const unsubscribe = vault.subscribe(({ status }) => seen.push(status));
    const asset = await materialize(vault, request);
    expect(asset).toMatchObject({
      kind: 'model3d',
      status: 'ready',
      localPath: `~/QUORVEL/cache/vault/${asset.id}/asset.glb`,
      contentHash: expect.stringMatching(/^mock-[0-9a-f]{1,8}$/),
    });
    expect(jobs.map(({ status, progress }) => `${status} ${progress}`)).toEqual([
      'queued 0',
      'running 50',
      'running 25',
      'running 50',
      'running 75',
      'running 100',
      'succeeded 100',
    ]);
    expect(new Set(jobs.map(({ id, label }) => `${id} ${label}`)).size).toBe(1);
    expect(await vault.materialize(request)).toBe(asset);
    expect(jobs).toHaveLength(7);

    await vault.evict(asset.id);
    await vault.evict('la_unknown');
    expect(seen).toEqual(['pending', 'downloading', 'ready', 'evicted']);
    unsubscribe();
    const [evicted] = await vault.listByProject('prj_1');
    expect(evicted && vault.resolveSrc(evicted)).toBeNull();
    expect((await materialize(vault, request)).id).not.toBe(asset.id);
    expect(seen).toHaveLength(4);
  });

  it('shows a failed download, and tries it again the next time', async () => {
    const downloader = new SimulatedVaultDownloader();
    const vault = createVault(downloader);
    vi.spyOn(downloader, 'download').mockRejectedValueOnce(new Error('offline'));
    const failed = await materialize(vault, request);
    expect(failed).toMatchObject({ status: 'failed', errorMessage: 'offline' });
    expect(jobs.at(-1)).toMatchObject({ status: 'failed', errorMessage: 'offline' });
    expect(await materialize(vault, request)).toMatchObject({ status: 'ready', errorMessage: undefined });
  });

  it('has what needs no download at once, and counts what it keeps', async () => {
    const vault = createVault();
    const imported: VaultMaterializeRequest = { ...request, origin: undefined, source: { kind: 'imported' } };
    const ready = await vault.materialize(imported);
    const evicted = await vault.materialize({ ...imported, format: 'unknown' });
    expect(evicted.localPath).toMatch(/asset\.bin$/);
    await vault.evict(evicted.id);
    expect(ready.status).toBe('ready');
    expect(await vault.getStorageSummary()).toEqual({
      cachePath: '~/QUORVEL/cache/vault',
      usedBytes: 12_400_000,
      assetCount: 1,
      librarySourceCount: 0,
    });
  });
});

describe('LibraryCatalog', () => {
  const viewer: Entitlements = { plan: 'free', region: 'US', ageVerified: false };
  const catalog = (given: Partial<Entitlements> = {}) =>
    new LibraryCatalog({ getEntitlements: async () => ({ ...viewer, ...given }) });
  const idsOf = (entries: { id: string }[]) => entries.map(({ id }) => id.replace('lib_', ''));

  it.each([
    [{}, { hair_long_pack: 'not_in_plan', env_dungeon: 'not_in_plan', outfit_mature: 'requires_verification' }],
    [{ plan: 'pro', ageVerified: true }, { env_dungeon: 'not_in_plan' }],
    [
      { plan: 'studio', region: 'KR' },
      { outfit_mature: 'requires_verification', region_locked_set: 'restricted_region' },
    ],
  ] as const)('says what a viewer %j may not use', async (given, expected) => {
    const refused = (await catalog(given).resolveAll()).filter(({ access }) => access !== 'available');
    expect(Object.fromEntries(refused.map(({ id, access }) => [id.replace('lib_', ''), access]))).toEqual(expected);
  });

  it('finds entries by what they are for, and by their words', async () => {
    const library = catalog();
    const forKind = async (curationKind: 'character' | 'prop' | 'environment') =>
      idsOf(await library.listEntries({ curationKind }));
    expect(await forKind('character')).toEqual(['base_male_pbr', 'base_female_ani']);
    expect(await forKind('prop')).toEqual(['prop_potions']);
    expect(await forKind('environment')).toEqual(['env_dungeon']);
    expect(await library.getAccessiblePool({ curationKind: 'environment' })).toEqual([]);
    expect(idsOf(await library.search('Knight '))).toEqual(['armor_knight']);
    expect(idsOf(await library.search('POTION'))).toEqual(['prop_potions']);
    expect(await library.search(' ', { category: 'three_d', tags: [] })).toHaveLength(8);
    expect(await library.getEntryById('lib_unknown')).toBeNull();
  });
});
