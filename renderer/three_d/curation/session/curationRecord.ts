// What a curation session can go through, as functions from one record to the next.
import type { z } from 'zod';
import { createId } from '../../../core/ids';
import {
  CurationEvent,
  type CurationPhase,
  type CurationSession,
  type CurationSnapshot,
  parseCurationSession,
} from '../../../projects/model/curationSession';
import { newAudit, nowIso, touched } from '../../../projects/model/recordValues';

/** Whose session it is. */
export interface CurationContext {
  /**
   * Together with pluginType this is what a stored session is looked up by.
   */
  projectId: string;
  pluginType: string;
  /** The legacy work channel that may hold the session. */
  legacyWorkChannelId?: string;
}

/** Where each phase can lead, besides to itself. */
const CURATION_PHASE_TRANSITIONS: Record<CurationPhase, readonly CurationPhase[]> = {
  empty: ['input_provided'],
  input_provided: ['extracting', 'assembled'],
  extracting: ['searching', 'input_provided'],
  searching: ['candidates_ready', 'input_provided'],
  candidates_ready: ['assembled', 'searching', 'input_provided'],
  assembled: ['customizing', 'searching'],
  customizing: ['searching', 'ready_for_export', 'assembled'],
  ready_for_export: ['exported', 'customizing', 'searching'],
  exported: ['customizing', 'searching', 'ready_for_export'],
};

/**
 * Builds a new record and leaves the old one as it was. Changes replace whole top-level fields, so
 * a caller that adds to a list or map must spread the old one in. The audit comes last, so it is
 * renewed whatever the changes hold.
 */
const change = (session: CurationSession, changes: Partial<CurationSession>): CurationSession => ({
  ...session,
  ...changes,
  audit: touched(session.audit),
});

/**
 * Events, snapshots, selections and keywords are not given here; the functions below count on the
 * parser to supply them.
 */
export function createCurationSession({
  projectId,
  pluginType,
  legacyWorkChannelId,
}: CurationContext): CurationSession {
  const owner = { projectId, pluginType, legacyWorkChannelId };
  return parseCurationSession({ schemaVersion: 1, id: createId('cs'), ...owner, phase: 'empty', audit: newAudit() });
}

/** Leaves the session as it is where its phase doesn't lead there. */
export function setCurationPhase(session: CurationSession, phase: CurationPhase): CurationSession {
  // Staying in the same phase is allowed and still renews the audit. A refused move, such as
  // assembled to exported, returns the very same object without an error, so callers must look at
  // the phase to know.
  const isAllowed = session.phase === phase || CURATION_PHASE_TRANSITIONS[session.phase].includes(phase);
  return isAllowed ? change(session, { phase }) : session;
}

/**
 * Omit on a union keeps just the fields its members share. The conditional type applies it to each
 * event kind separately, so every kind keeps its own fields.
 */
type EventFields<Event = z.input<typeof CurationEvent>> = Event extends unknown
  ? Omit<Event, 'id' | 'createdAt'>
  : never;

/** Refuses an event that lacks what its kind needs. */
export function appendCurationEvent(session: CurationSession, fields: EventFields): CurationSession {
  // The id and time come after the fields and so override any passed in. A failed parse throws
  // before a new session is made.
  const event = CurationEvent.parse({ ...fields, id: createId('ce'), createdAt: nowIso() });
  return change(session, { events: [...session.events, event] });
}

/**
 * A slot holds one asset, so a second choice replaces the first while other slots stay. Neither an
 * event nor a phase change is added here.
 */
export const selectAsset = (session: CurationSession, slot: string, assetId: string): CurationSession =>
  change(session, { selections: { ...session.selections, [slot]: assetId } });

export const setKeywords = (session: CurationSession, keywords: string[]): CurationSession =>
  change(session, { keywords });

export const setPreview = (session: CurationSession, previewLocalAssetId: string): CurationSession =>
  change(session, { previewLocalAssetId });

export function addCurationSnapshot(
  session: CurationSession,
  label: string,
  previewOriginUrl?: string,
): CurationSession {
  // Selections and keywords are copied, so the snapshot shares neither with the session. Phase and
  // events are not part of it.
  const snapshot: CurationSnapshot = {
    id: createId('snap'),
    label,
    createdAt: nowIso(),
    selections: { ...session.selections },
    keywords: [...session.keywords],
    ...(previewOriginUrl && { previewOriginUrl }),
  };
  return change(session, { snapshots: [...session.snapshots, snapshot] });
}

export function restoreCurationSnapshot(session: CurationSession, snapshotId: string): CurationSession {
  const snapshot = session.snapshots.find(({ id }) => id === snapshotId);
  if (!snapshot) return session;
  const { selections, keywords } = snapshot;
  // The contents come back even where the phase may not change: from searching, which doesn't lead
  // to customizing, the old selections return but the phase stays searching.
  return setCurationPhase(change(session, { selections: { ...selections }, keywords: [...keywords] }), 'customizing');
}

/** The newest first; those of one moment stay in their order. */
const newestFirst = <Entry extends { createdAt: string }>(entries: readonly Entry[]): Entry[] =>
  entries.toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt));

/**
 * Sorting makes a new list; the session's own events keep the order they were added in, which
 * candidatesBySlot relies on.
 */
export const sortCurationEvents = ({ events }: CurationSession) => newestFirst(events);
export const sortCurationSnapshots = ({ snapshots }: CurationSession) => newestFirst(snapshots);

/** What each slot can hold, as it was last searched for. */
export function candidatesBySlot({ events }: CurationSession): ReadonlyMap<string, readonly string[]> {
  // For a repeated key a Map keeps the last value, and events are appended, so the latest search
  // of a slot wins. Searches without a slot are skipped.
  return new Map(
    events.flatMap((event) =>
      event.kind === 'candidates' && event.slot ? [[event.slot, event.candidateAssetIds] as const] : [],
    ),
  );
}
