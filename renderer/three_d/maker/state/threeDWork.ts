import { createStore } from 'zustand';
import { AccountPlaces } from '../../../core/accountPlaces';
import { createId } from '../../../core/ids';
import type { Unsaved } from '../../../plugins/generation/explainUnsaved';
import { withEntry, withoutRefused } from '../../../plugins/generation/freshEntries';
import { GenerationEnded } from '../../../plugins/generation/generationErrors';
import type { ThreeDOperationResult } from '../../../plugins/threeD/threeDGeneration';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { nowIso } from '../../../projects/model/recordValues';
import { failureText } from '../../../ui';

type ThreeDRun =
  | { phase: 'idle' }
  /** `text` says what is being done. */
  | { phase: 'running'; text: string }
  | { phase: 'made'; hasFile: boolean }
  | { phase: 'failed'; failure: unknown };

interface ThreeDWorkState {
  run: ThreeDRun;
  /** What the history doesn't list yet: the job that runs, jobs that have failed, and new models. The newest first. */
  entries: readonly MediaHistoryEntry[];
  /** The last model that could not be saved, until the next job. */
  unsaved: (Unsaved & { entryId: string }) | null;
}

interface ThreeDJob {
  /** Shown while it runs. */
  text: string;
  /** Calls `onAccepted` with the message that will hold a new model. */
  request(onAccepted: (messageId: number) => void): Promise<ThreeDOperationResult>;
}

/** The jobs of one 3D plugin, one at a time. They go on while people are elsewhere. */
class ThreeDWork {
  readonly state = createStore<ThreeDWorkState>(() => ({ run: { phase: 'idle' }, entries: [], unsaved: null }));

  /** null for a job that was refused because another one runs, and for one that has failed. */
  async run({ text, request }: ThreeDJob): Promise<ThreeDOperationResult | null> {
    if (this.state.getState().run.phase === 'running') return null;
    const inputs = { prompt: text, referenceCount: 0, dropdowns: {}, curation: {} };
    let pending: MediaHistoryEntry = {
      id: createId('optimistic'),
      createdAt: nowIso(),
      status: 'pending',
      inputs,
      outputs: [],
      creditCost: 0,
    };
    this.state.setState(({ entries }) => ({
      run: { phase: 'running', text },
      entries: withoutRefused(entries),
      unsaved: null,
    }));
    this.list(pending);
    try {
      const { kept, ...result } = await request((messageId) => {
        const { id } = pending;
        pending = { ...pending, id: `msg_3d_${messageId}` };
        this.list(pending, id);
      });
      this.list(result.entry, pending.id);
      this.state.setState({ run: { phase: 'made', hasFile: result.resultUrl !== null } });
      const { entry } = result;
      void kept.then((outcome) => {
        if (entry && !outcome.isKept) this.state.setState({ unsaved: { ...outcome, entryId: entry.id } });
      });
      return { ...result, kept };
    } catch (failure) {
      // The server's history tells of the same failure, in one place with this.
      const messageId = failure instanceof GenerationEnded ? failure.messageId : null;
      const id = messageId === null ? pending.id : `msg_3d_${messageId}`;
      this.list({ ...pending, id, status: 'failed', error: failureText(failure) }, pending.id);
      this.state.setState({ run: { phase: 'failed', failure } });
      return null;
    }
  }

  /** Says why something can't be done. */
  refuse(reason: string): void {
    if (this.state.getState().run.phase !== 'running') {
      this.state.setState({ run: { phase: 'failed', failure: new Error(reason) } });
    }
  }

  /** These were deleted, or the history lists them by now. */
  forget(isGone: (entry: MediaHistoryEntry) => boolean): void {
    const { entries } = this.state.getState();
    if (entries.some(isGone)) this.state.setState({ entries: entries.filter((entry) => !isGone(entry)) });
  }

  private list(entry: MediaHistoryEntry | null, earlierId?: string): void {
    this.state.setState(({ entries }) => ({ entries: withEntry(entries, entry, earlierId) }));
  }
}

/** By the plugin of a project. */
export const threeDWorks = new AccountPlaces(
  ({ projectId, pluginType }: Pick<GenerationContext, 'projectId' | 'pluginType'>) => `${projectId}:${pluginType}`,
  () => new ThreeDWork(),
);
