import { z } from 'zod';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { SourceResolver } from '../../agents/codeAgent/codeQueries';
import type { ChatEdit } from '../../agents/sessions/chatMessage';
import type { ProjectCodeGraph } from './projectCodeGraph';

/** The message on which people decide about a patch. */
export const PatchCard = z.object({ sessionId: z.string(), messageId: z.string() });
export type PatchCard = z.infer<typeof PatchCard>;

export interface PatchApproval {
  card: PatchCard;
  /** When the agent has proposed it. */
  proposedAt: number;
  /** Runs once nothing but the disk can stop the patch any more. */
  beforeWriting(): Promise<unknown>;
}

/** What the workbench lends the code chat: the code folder with the texts of its open tabs. */
export interface SourceBundle extends Pick<SourceResolver, 'resolveCodeQueries'> {
  reloadTree(): Promise<void>;
  /** Fails when there is no folder to work in. */
  prepareRoot(): Promise<void>;
  buildCodeGraph(): Promise<ProjectCodeGraph>;
  /** Changes all files of the patch or none, and fails with the reason for the user: `PatchConflict` has one for each change. */
  applyPatch(patch: AgentPatch, approval?: PatchApproval): Promise<ChatEdit[]>;
  /** Rolls back an interrupted patch. `reopen` lets people decide on it again, and answers whether that is saved. */
  takeBackPatch(reopen: (card: PatchCard) => Promise<boolean>): Promise<void>;
}

/** People have unsaved edits in the files of a patch, and it wasn't made over them. They can still approve it. */
export class PatchWithheld extends Error {
  /** `reason` is what people don't know themselves. */
  constructor(readonly reason = '') {
    super(reason || 'Agent patch cancelled because target files have unsaved changes.');
  }
}

/** Some changes of a patch don't fit their files, for these reasons by their places in it. Nothing was written. */
export class PatchConflict extends Error {
  override readonly name = 'UnifiedPatchError';

  constructor(readonly reasons: ReadonlyMap<number, string>) {
    super([...new Set(reasons.values())].join(' '));
  }
}
