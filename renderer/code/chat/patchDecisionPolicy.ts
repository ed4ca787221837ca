import type { AgentPatch, PatchChange } from '../../agents/codeAgent/agentPatch';

interface PatchDecisionResult {
  changes: PatchChange[];
  /** Whether every change has a decision. */
  ready: boolean;
  /** Empty until then. */
  approvedIndexes: number[];
  /** What is to be applied; null when there is nothing. */
  patch: AgentPatch | null;
}

/** The user decides on every change by itself; the approved ones are applied together, after the last decision. */
export class PatchDecisionPolicy {
  /** `changes` hold the decisions on those of the patch. null when there is nothing to decide at this index. */
  decide(
    patch: AgentPatch,
    changes: readonly PatchChange[],
    index: number,
    approved: boolean,
  ): PatchDecisionResult | null {
    if (!patch.changes[index] || !changes[index] || changes[index].decision) return null;
    const decided = changes.map((change, place) =>
      place === index
        ? { ...change, reason: '', decision: approved ? ('approved' as const) : ('rejected' as const) }
        : change,
    );
    const ready = decided.every(({ decision }) => decision);
    const approvedIndexes = ready
      ? decided.flatMap(({ decision }, place) => (decision === 'approved' ? place : []))
      : [];
    return { changes: decided, ready, approvedIndexes, patch: approvedPatch(patch, approvedIndexes) };
  }

  /**
   * Those that don't fit, with their reasons by index. The other approved ones can be decided on again, which `whyAgain`
   * explains: half of what belongs together breaks a game.
   */
  markConflicts(
    changes: readonly PatchChange[],
    reasons: ReadonlyMap<number, string>,
    whyAgain: string,
  ): PatchChange[] {
    return changes.map(({ decision, ...change }, place) => {
      const reason = reasons.get(place);
      if (reason !== undefined) return { ...change, decision: 'conflict', reason };
      return decision === 'approved' ? { ...change, reason: whyAgain } : { ...change, decision };
    });
  }
}

function approvedPatch(patch: AgentPatch, indexes: readonly number[]): AgentPatch | null {
  const changes = indexes.flatMap((index) => patch.changes[index] ?? []);
  if (changes.length === 0) return null;
  return {
    ...patch,
    changes: changes.map(({ path, operation, unifiedDiff }) => ({ path, operation, reason: '', unifiedDiff })),
  };
}
