/*
 * Defines the record of a curation session and checks unknown values against it. A session holds
 * its phase, the current selections and keywords, a list of events telling what happened, and
 * snapshots that keep selections and keywords of their own. The TypeScript types are derived from
 * the schemas, so a change to a schema changes both the check and the type.
 */
import { z } from 'zod';
import { BakeJobId, CurationEventId, CurationSessionId, LocalVaultAssetId, RunRecordId } from '../../core/ids';
import { Audit, IsoDateTime, NonEmptyText, PositiveInt, renamedField } from './recordValues';

/** The work of putting a character, a prop or a scene together from the library. */

export const CurationPhase = z.enum([
  'empty',
  'input_provided',
  'extracting',
  'searching',
  'candidates_ready',
  'assembled',
  'customizing',
  'ready_for_export',
  'exported',
]);
export type CurationPhase = z.infer<typeof CurationPhase>;

/**
 * Shared by the lists below: a missing list is read as an empty one, while a list with something
 * other than text in it fails.
 */
const texts = z.array(z.string()).default([]);
/** The chosen asset of each slot. */
const selections = z.record(z.string(), z.string()).default({});
/**
 * Spread into each kind of event, so all of them have an id and a time.
 */
const stamp = { id: CurationEventId, createdAt: IsoDateTime };

/**
 * `kind` picks the one shape that an event is checked against. An unknown kind fails, and a new
 * one has to be added here before sessions with it can be read.
 */
export const CurationEvent = z.discriminatedUnion('kind', [
  z.object({
    ...stamp,
    kind: z.literal('input'),
    prompt: z.string().optional(),
    styleFamily: z.string().optional(),
    styleProfile: z.string().optional(),
    complianceProfile: z.string().optional(),
    creationMode: z.string().optional(),
    hasReference: z.boolean().default(false),
  }),
  z.object({
    ...stamp,
    kind: z.literal('curation'),
    keywords: texts,
    filterSummary: z.string().optional(),
    poolSnapshotId: z.string().optional(),
  }),
  z.object({
    ...stamp,
    kind: z.literal('candidates'),
    slot: z.string().optional(),
    candidateAssetIds: texts,
    query: z.string().optional(),
    count: z.int().nonnegative().default(0),
  }),
  z.object({
    ...stamp,
    kind: z.literal('run'),
    runRecordId: RunRecordId.optional(),
    status: z.string(),
    producedArtifactIds: texts,
  }),
  z.object({
    ...stamp,
    kind: z.literal('selected'),
    slot: z.string(),
    assetId: z.string(),
    supersedesAssetId: z.string().optional(),
  }),
  z.object({
    ...stamp,
    kind: z.literal('bake'),
    bakeJobId: BakeJobId.optional(),
    bakeKind: z.string().optional(),
    status: z.string(),
    progress: z.number().min(0).max(100).optional(),
  }),
  z.object({
    ...stamp,
    kind: z.literal('export'),
    target: z.string(),
    preset: z.string().optional(),
    status: z.string(),
    packageRef: z.string().optional(),
  }),
]);
/**
 * Checking `kind` narrows an event to its own fields, such as `slot` and `assetId` for 'selected'.
 */
export type CurationEvent = z.infer<typeof CurationEvent>;

/**
 * Has the same fields for selections and keywords as the session, so a snapshot can be read
 * without going through the events.
 */
const CurationSnapshot = z.object({
  id: NonEmptyText,
  label: NonEmptyText,
  createdAt: IsoDateTime,
  selections,
  keywords: texts,
  previewOriginUrl: z.string().optional(),
});
export type CurationSnapshot = z.infer<typeof CurationSnapshot>;

/** Events and snapshots are only ever appended. */
export const CurationSession = z.preprocess(
  renamedField('workChannelId', 'legacyWorkChannelId'),
  z.object({
    schemaVersion: PositiveInt,
    id: CurationSessionId,
    projectId: NonEmptyText.optional(),
    pluginType: NonEmptyText.optional(),
    legacyWorkChannelId: NonEmptyText.optional(),
    phase: CurationPhase,
    events: z.array(CurationEvent).default([]),
    selections,
    keywords: texts,
    previewLocalAssetId: LocalVaultAssetId.optional(),
    snapshots: z.array(CurationSnapshot).default([]),
    audit: Audit,
  }),
);
export type CurationSession = z.infer<typeof CurationSession>;

/**
 * Throws when a part doesn't fit, so a single bad event rejects the whole session. Given only
 * version, id, phase and audit, it returns empty events, selections, keywords and snapshots.
 */
export function parseCurationSession(value: unknown): CurationSession {
  return CurationSession.parse(value);
}
