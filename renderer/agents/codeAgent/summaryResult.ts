import type { JsonMap } from '../../projects/model/recordValues';
import { asFields, type Fields, numberOf, textOf } from './fields';
import type { SummaryResult } from './unifiedAgent';

/** Reads a summary from what an event tells of it; null when it isn't there yet. */
export function readSummary(data: Fields, baseRevision: number): SummaryResult | null {
  const summary = asFields(data.summary) ?? {};
  const snapshotOf = (fields: Fields) => asFields(fields.snapshot) ?? asFields(fields.summary_snapshot);
  const snapshot = snapshotOf(data) ?? snapshotOf(summary);
  const revision = numberOf(data, 'revision') ?? numberOf(summary, 'revision');
  if (!snapshot || revision === null) return null;
  const base = (fields: Fields) => numberOf(fields, 'base_revision', 'baseRevision');
  const covered = (fields: Fields) => textOf(fields, 'covered_through_block_id', 'coveredThroughBlockId');
  const coveredThroughBlockId = covered(data) ?? covered(summary);
  return {
    baseRevision: base(data) ?? base(summary) ?? baseRevision,
    revision,
    ...(coveredThroughBlockId && { coveredThroughBlockId }),
    snapshot: snapshot as JsonMap,
  };
}
