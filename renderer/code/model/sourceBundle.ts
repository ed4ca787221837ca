import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { SourceResolver } from '../../agents/codeAgent/codeQueries';
import type { ChatEdit } from '../../agents/sessions/chatMessage';
import type { ProjectCodeGraph } from './projectCodeGraph';

/** What the workbench lends the code chat: the code folder with the texts of its open tabs. */
export interface SourceBundle extends Pick<SourceResolver, 'resolveCodeQueries'> {
  reloadTree(): Promise<void>;
  /** Fails when there is no folder to work in. */
  prepareRoot(): Promise<void>;
  buildCodeGraph(): Promise<ProjectCodeGraph>;
  /**
   * Changes all files of the patch or none, and fails with the reason for the user. `beforeWriting` runs once nothing but
   * the disk can stop it any more.
   */
  applyPatch(patch: AgentPatch, beforeWriting?: () => Promise<unknown>): Promise<ChatEdit[]>;
}

/** People have unsaved edits in the files of a patch, and didn't want it made over them. They can still approve it. */
export class PatchWithheld extends Error {
  override readonly name = 'PatchWithheld';

  constructor() {
    super('Agent patch cancelled because target files have unsaved changes.');
  }
}
