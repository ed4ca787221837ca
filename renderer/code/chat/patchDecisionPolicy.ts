import type { AgentPatch, PatchChange } from '../../agents/codeAgent/agentPatch';

export interface PatchDecisionResult {
  changes: PatchChange[];
  /** Whether every change has a decision. */
  ready: boolean;
  /** Empty until then. */
  approvedIndexes: number[];
  /** What is to be applied; null when there is nothing, or when a diff is missing. */
  patch: AgentPatch | null;
}

export class PatchDecisionPolicy {
  /** null when there is nothing to decide at this index. */
  decide(
    _patch: AgentPatch,
    _changes: readonly PatchChange[],
    _index: number,
    _approved: boolean,
  ): PatchDecisionResult | null {
    throw new Error('Not built yet.');
  }

  markConflicts(_changes: readonly PatchChange[], _indexes: readonly number[], _reason?: string): PatchChange[] {
    throw new Error('Not built yet.');
  }
}
