import { z } from 'zod';

/** One file that the agent wants to change, with what the user thinks of it. */
export const PatchChange = z.object({
  /** Relative to the code folder. */
  path: z.string(),
  /** "create", "update" or "delete". */
  operation: z.string(),
  /** Why the change could not be made, or "". */
  reason: z.string().default(''),
  unifiedDiff: z.string().optional(),
  decision: z.enum(['approved', 'rejected', 'conflict']).optional(),
});
export type PatchChange = z.infer<typeof PatchChange>;

/** Changes that belong together. */
export const AgentPatch = z.object({
  /** The code graph that the agent knew; 0 when that doesn't matter. */
  baseGraphVersion: z.int(),
  changes: z.array(PatchChange),
  /** What should be checked afterwards. */
  validation: z.array(z.object({ kind: z.string(), target: z.string() })),
});
export type AgentPatch = z.infer<typeof AgentPatch>;

/** A piece of a diff that is still being written. */
export interface PatchDelta {
  patchEvent: string;
  changeIndex: number;
  unifiedDiffDelta: string;
}
