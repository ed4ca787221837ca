// What people do with a curation session. Each of these reads the stored session, changes it and stores it again; those
// of one project plugin wait for each other, so that none undoes what another has done.
import type { CurationSession } from '../../../projects/model/curationSession';
import { slugify } from '../../../projects/model/files/fileNames';
import { TaskChains } from '../../../projects/model/files/taskChains';
import type { LibraryCatalogService } from '../../../projects/model/libraryCatalog';
import { type LocalVaultService, VaultAssetFormat } from '../../../projects/model/localVault';
import type { PersistPolicy } from '../../../projects/model/pluginDefinition';
import type { CurationSessionRepository } from '../../../projects/model/repositories';
import {
  addCurationSnapshot,
  appendCurationEvent,
  type CurationContext,
  createCurationSession,
  restoreCurationSnapshot,
  selectAsset,
  setCurationPhase,
  setKeywords,
  setPreview,
} from './curationRecord';
import type { KeywordExtractor, KeywordSource } from './promptKeywordExtractor';

export interface CurationDeps {
  sessions: CurationSessionRepository;
  keywords: KeywordExtractor;
  vault: Pick<LocalVaultService, 'materialize'>;
  libraryCatalog?: Pick<LibraryCatalogService, 'getAccessiblePool'>;
}

export interface CurationInput extends KeywordSource {
  complianceProfile?: string;
  creationMode?: string;
  hasReference?: boolean;
}

interface KeptPreview {
  previewOriginUrl?: string;
  persistPolicy: PersistPolicy;
}

/** What a character, and everything else, is put together from. */
const DEFAULT_CURATION_SLOTS = ['baseBody', 'face', 'hair', 'outfit', 'shoes', 'accessory'];

const turns = new TaskChains();

function change(
  { sessions }: CurationDeps,
  context: CurationContext,
  edit: (session: CurationSession) => CurationSession | Promise<CurationSession>,
): Promise<CurationSession> {
  return turns.run(`${context.projectId}:${context.pluginType}`, async () =>
    sessions.save(await edit(await loadOrCreate(sessions, context))),
  );
}

async function loadOrCreate(sessions: CurationSessionRepository, context: CurationContext): Promise<CurationSession> {
  const { projectId, pluginType, legacyWorkChannelId } = context;
  const stored = await sessions.getByProjectPlugin(projectId, pluginType);
  if (stored) return stored;
  const adopted = legacyWorkChannelId ? await sessions.getByLegacyChannel(legacyWorkChannelId) : null;
  return adopted ? { ...adopted, projectId, pluginType, legacyWorkChannelId } : createCurationSession(context);
}

export const curationSessionOps = {
  /** The session of the project plugin, which begins with the first look at it. */
  async ensure(deps: CurationDeps, context: CurationContext): Promise<CurationSession> {
    const stored = await deps.sessions.getByProjectPlugin(context.projectId, context.pluginType);
    return stored ?? change(deps, context, (session) => session);
  },

  recordInput: (deps: CurationDeps, context: CurationContext, input: CurationInput) =>
    change(deps, context, (session) =>
      setCurationPhase(appendCurationEvent(session, { ...input, kind: 'input' }), 'input_provided'),
    ),

  /** Looks for assets that fit the description, for every slot. */
  curateCandidates: (
    deps: CurationDeps,
    context: CurationContext,
    { slots = DEFAULT_CURATION_SLOTS, ...source }: KeywordSource & { slots?: readonly string[] },
  ) =>
    change(deps, context, async (stored) => {
      const keywords = await deps.keywords.extract(source);
      const pool = source.styleFamily ? `${source.styleFamily} accessible pool` : 'accessible pool';
      let session = setKeywords(setCurationPhase(stored, 'extracting'), keywords);
      session = appendCurationEvent(session, {
        kind: 'curation',
        keywords,
        filterSummary: `Filtered to ${pool} (mock).`,
      });
      session = setCurationPhase(session, 'searching');
      const accessible = (await deps.libraryCatalog?.getAccessiblePool({ category: 'three_d' })) ?? [];
      const found = accessible.slice(0, 3).map(({ id }) => id);
      for (const slot of slots) {
        const candidateAssetIds = found.length > 0 ? found : placeholderCandidateIds(slot, keywords);
        session = appendCurationEvent(session, {
          kind: 'candidates',
          slot,
          candidateAssetIds,
          query: keywords.join(' '),
          count: candidateAssetIds.length,
        });
      }
      return setCurationPhase(session, 'candidates_ready');
    }),

  assemble: (
    deps: CurationDeps,
    context: CurationContext,
    { selections, ...preview }: KeptPreview & { selections: Readonly<Record<string, string>> },
  ) =>
    change(deps, context, (stored) => {
      const chosen = Object.entries(selections).filter(([, assetId]) => assetId !== '');
      const session = chosen.reduce((before, [slot, assetId]) => selectAsset(before, slot, assetId), stored);
      return runAssembly(deps, context, session, preview);
    }),

  /** Begins with what the library offers to everyone. */
  loadDefault: (deps: CurationDeps, context: CurationContext, preview: KeptPreview) =>
    change(deps, context, (session) =>
      runAssembly(
        deps,
        context,
        session.phase === 'empty' ? setCurationPhase(session, 'input_provided') : session,
        preview,
      ),
    ),

  select: (deps: CurationDeps, context: CurationContext, { slot, assetId }: { slot: string; assetId: string }) =>
    change(deps, context, (stored) => {
      const session = appendCurationEvent(selectAsset(stored, slot, assetId), {
        kind: 'selected',
        slot,
        assetId,
        supersedesAssetId: stored.selections[slot],
      });
      return session.phase === 'assembled' ? setCurationPhase(session, 'customizing') : session;
    }),

  restore: (deps: CurationDeps, context: CurationContext, { snapshotId }: { snapshotId: string }) =>
    change(deps, context, (session) => restoreCurationSnapshot(session, snapshotId)),

  markReadyForExport: (deps: CurationDeps, context: CurationContext) =>
    change(deps, context, (session) => setCurationPhase(session, 'ready_for_export')),

  exportTo: (
    deps: CurationDeps,
    context: CurationContext,
    { target, preset, status = 'queued' }: { target: string; preset?: string; status?: string },
  ) =>
    change(deps, context, (session) =>
      setCurationPhase(appendCurationEvent(session, { kind: 'export', target, preset, status }), 'exported'),
    ),
};

function runAssembly(
  deps: CurationDeps,
  context: CurationContext,
  session: CurationSession,
  preview: KeptPreview,
): Promise<CurationSession> {
  const run = appendCurationEvent(session, { kind: 'run', status: 'completed' });
  return keepPreview(deps, context, setCurationPhase(run, 'assembled'), preview);
}

/** Library plugins keep the selections alone; others keep the model itself. */
async function keepPreview(
  { vault }: CurationDeps,
  context: CurationContext,
  session: CurationSession,
  { previewOriginUrl: url, persistPolicy }: KeptPreview,
): Promise<CurationSession> {
  if (persistPolicy === 'snapshot_session') return addCurationSnapshot(session, 'Assembled', url);
  if (!url) return session;
  const { id } = await vault.materialize({
    ...context,
    source: { kind: 'generated' },
    origin: { url },
    format: previewFormatFromUrl(url),
    kind: 'model3d',
  });
  return setPreview(session, id);
}

export function previewFormatFromUrl(url: string): VaultAssetFormat {
  const extension = url.split('?', 1)[0]?.split('.').at(-1)?.toLowerCase();
  return VaultAssetFormat.safeParse(extension).data ?? 'unknown';
}

/** Stand in while the library has nothing that the user may use. */
function placeholderCandidateIds(slot: string, keywords: readonly string[]): string[] {
  const words = slugify(keywords.join('-') || 'default').slice(0, 24);
  return [1, 2, 3].map((place) => `asset_${slot}_${words}_${place}`);
}
