import { toUploadFilePart } from '../../account/auth/toUploadFilePart';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { nowIso } from '../../projects/model/recordValues';
import { awaitGenerationOutcome } from './awaitOutcome';
import { deleteMessages, findResult, listChannelMessages, lookUpOutcome } from './channelHistory';
import { searchInChannels } from './channelSearch';
import { analyzeCuration } from './curationAnalysis';
import {
  endedWithoutResult,
  GenerationResultUnconfirmed,
  GenerationUnanswered,
  mayHaveArrived,
  type RequestIdentity,
} from './generationErrors';
import { GenerationJobs, type GenerationPorts, type RunningJob } from './generationJobs';
import { JobRecovery } from './jobRecovery';
import type { CurationQuestions, MediaGenerateRequest, MediaGenerateResult, MediaGeneration } from './mediaGeneration';
import { historyEntriesOf, type MediaResult, outputsOfRequest, resultMessageId } from './mediaOutputs';
import { generationEndpoint } from './mediaRequests';
import { postPluginForm } from './pluginForm';
import { type PluginRequestAccepted, PluginStreamEventData } from './serviceReplies';
import { runSpriteCuration } from './spriteCuration';

/** For each wait on the progress stream. */
const MEDIA_RESULT_TIMEOUT_MS = 900_000;

export class HttpMediaGenerationService implements MediaGeneration {
  private readonly jobs: GenerationJobs;
  private readonly recovery: JobRecovery;

  constructor(private readonly ports: GenerationPorts) {
    this.jobs = new GenerationJobs(ports);
    this.recovery = new JobRecovery(ports, this.jobs, searchInChannels(ports));
  }

  async generate(request: MediaGenerateRequest): Promise<MediaGenerateResult> {
    const { context, config, inputs, referenceFiles, onAccepted } = request;
    const { api, projects, projectSync } = this.ports;
    const endpoint = generationEndpoint(context.pluginType);
    const binding = await readPluginBinding(projects, context);
    const projectId = await projectSync?.ensureProjectLinked(context.projectId);

    return this.jobs.run(context, { prompt: inputs.prompt }, async (job) => {
      const files = await Promise.all(referenceFiles.map((file) => toUploadFilePart(file)));
      const form = endpoint.form({ inputs, files }, { projectId, workChannelId: binding?.remoteWorkspaceId });
      job.session.assertActive();
      const accepted = await postPluginForm(api, endpoint.path, form).catch((failure: unknown) => {
        throw mayHaveArrived(failure) ? new GenerationUnanswered(failure) : failure;
      });
      if (accepted.workChannelMessageId != null) onAccepted?.(accepted.workChannelMessageId);
      await job.accepted(accepted);

      const outcome = await this.followToEnd(job, accepted, request);
      const { status, work_channel_id } = outcome;
      if (status !== 'completed') throw new Error(endedWithoutResult(status, work_channel_id));

      const media = await this.readResult(accepted, outcome);
      const ended = { accepted, outcome, outputKind: config.outputKind, aspect: inputs.dropdowns.ratio || '1:1' };
      const outputs = outputsOfRequest(media, ended);
      const historyEntry: MediaHistoryEntry = {
        origin: 'server',
        id: `msg_${resultMessageId(ended)}`,
        createdAt: nowIso(),
        inputs,
        outputs,
        creditCost: config.creditCost,
      };
      return { value: { outputs, historyEntry }, url: outputs[0]?.url };
    });
  }

  analyzeCuration(request: {
    prompt: string;
    pluginType: string;
    hasReference?: boolean;
  }): Promise<CurationQuestions | null> {
    return analyzeCuration(this.ports.api, request);
  }

  async listHistory(context: GenerationContext): Promise<MediaHistoryEntry[] | null> {
    const binding = await readPluginBinding(this.ports.projects, context);
    if (binding?.remoteWorkspaceId === undefined) return null;
    const entries = new Map<string, MediaHistoryEntry>();
    // Page by page: thousands at once would stop the screen for a moment.
    await listChannelMessages(this.ports.api, binding.remoteWorkspaceId, (page) => {
      for (const entry of historyEntriesOf(context.pluginType, page)) {
        if (!entries.has(entry.id)) entries.set(entry.id, entry);
      }
      return false;
    });
    return [...entries.values()];
  }

  async deleteHistory(context: GenerationContext, messageIds: readonly number[]): Promise<void> {
    // Refuses what belongs to another account.
    await readPluginBinding(this.ports.projects, context);
    await deleteMessages(this.ports.api, messageIds);
  }

  recheckResult(job: { projectId: string; id: string }): Promise<boolean> {
    return this.recovery.recheck(job);
  }

  recoverPendingResults(): Promise<void> {
    return this.recovery.recoverAll();
  }

  private async followToEnd(
    job: RunningJob,
    accepted: PluginRequestAccepted,
    { context, onSpriteCuration }: MediaGenerateRequest,
  ): Promise<PluginStreamEvent> {
    const { api, stream } = this.ports;
    const recheck = async (identity: RequestIdentity) => (job.isOwnerHere() ? lookUpOutcome(api, identity) : null);
    const wait = { log: job.log, timeoutMs: MEDIA_RESULT_TIMEOUT_MS };

    const keepQuestion = (openQuestion: string | null) =>
      job.update({ result: { ...job.record.result, openQuestion } });

    job.followProgress();
    const endProgress = stream.subscribe(() => job.followProgress());
    try {
      return context.pluginType === 'sprite.sprite'
        ? await runSpriteCuration({ ...wait, api, accepted, recheck, keepQuestion, onCuration: onSpriteCuration })
        : await awaitGenerationOutcome(accepted, { ...wait, recheck: () => recheck(accepted) });
    } finally {
      endProgress();
    }
  }

  /** The event may tell no more than that there is a result. */
  private async readResult(accepted: PluginRequestAccepted, outcome: PluginStreamEvent): Promise<MediaResult> {
    const told = PluginStreamEventData.safeParse(outcome.data).data;
    if (told?.result) return told;
    const identity = {
      workChannelId: accepted.workChannelId,
      workChannelMessageId: outcome.work_channel_message_id ?? accepted.workChannelMessageId,
    };
    try {
      return await findResult(this.ports.api, identity);
    } catch (error) {
      // It is there, and paid for: no failure, but nothing that could be shown now.
      console.warn('Could not read the result of a finished generation.', error);
      throw new GenerationResultUnconfirmed(identity);
    }
  }
}
