import { unlessNotFound } from '../../core/api/apiError';
import { toUploadFilePart } from '../../core/api/toUploadFilePart';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { assertProjectRemoteAccess } from '../../projects/model/remoteAccess';
import type { HistoryReading } from '../history/historyReading';
import { awaitGenerationOutcome } from './awaitOutcome';
import { deleteMessages } from './channelHistory';
import { isOutcome } from './correlation';
import { analyzeCuration } from './curationAnalysis';
import { GenerationEnded, type RequestIdentity } from './generationErrors';
import { GenerationJobs, type GenerationPorts, type RunningJob } from './generationJobs';
import { JobRecovery } from './jobRecovery';
import type { CurationQuestions, MediaGenerateRequest, MediaGenerateResult, MediaGeneration } from './mediaGeneration';
import { generationEndpoint } from './mediaRequests';
import { MediaSearch } from './mediaSearch';
import { postPluginForm } from './pluginForm';
import { resultHistories } from './resultHistories';
import type { PluginRequestAccepted, QuestionReply } from './serviceReplies';
import { runSpriteCuration } from './spriteCuration';

/** For each wait on the progress stream. */
const MEDIA_RESULT_TIMEOUT_MS = 900_000;

export class HttpMediaGenerationService implements MediaGeneration {
  private readonly jobs: GenerationJobs;
  private readonly search: MediaSearch;
  private readonly recovery: JobRecovery;
  private readonly histories;

  constructor(private readonly ports: GenerationPorts) {
    this.jobs = new GenerationJobs(ports);
    this.histories = resultHistories(ports.api, (projectId) => this.jobs.isBusy(projectId));
    this.search = new MediaSearch(ports);
    this.recovery = new JobRecovery(ports, this.jobs, this.search);
  }

  async generate(request: MediaGenerateRequest): Promise<MediaGenerateResult> {
    const { context, config, inputs, referenceFiles, onAccepted } = request;
    const { api, projects } = this.ports;
    const endpoint = generationEndpoint(context.pluginType);
    // Refuses what belongs to another account.
    await readPluginBinding(projects, context);

    return this.jobs.run(context, { prompt: inputs.prompt }, async (job) => {
      const accepted = await job.send(async (projectId) => {
        const [binding, files, trace] = await Promise.all([
          readPluginBinding(projects, context),
          Promise.all(referenceFiles.map((file) => toUploadFilePart(file))),
          job.traceMessage(projectId, { prompt: inputs.prompt }),
        ]);
        const form = endpoint.form({ inputs, files }, { projectId, workChannelId: binding?.remoteWorkspaceId });
        return { post: () => postPluginForm(api, endpoint.path, form), trace };
      });
      if (accepted.workChannelMessageId != null) onAccepted?.(accepted.workChannelMessageId);

      const outcome = await job.follow(accepted, (known) => this.followToEnd(job, known, request));
      if (outcome.status !== 'completed') throw new GenerationEnded(outcome);

      const ended = {
        workChannelId: accepted.workChannelId,
        workChannelMessageId: outcome.work_channel_message_id ?? accepted.workChannelMessageId,
      };
      const { predictionId } = accepted;
      const order = { pluginType: context.pluginType, inputs, creditCost: config.creditCost, predictionId };
      const entry = await job.readResult(() => this.search.readResult(ended, outcome, order));
      const made = { kind: 'entry', entry, references: referenceFiles } as const;
      return { outputs: entry.outputs, historyEntry: entry, made };
    });
  }

  analyzeCuration(request: {
    prompt: string;
    pluginType: string;
    hasReference?: boolean;
  }): Promise<CurationQuestions | null> {
    return analyzeCuration(this.ports.api, request);
  }

  async listHistory(context: GenerationContext, reading?: HistoryReading): Promise<MediaHistoryEntry[] | null> {
    const binding = await readPluginBinding(this.ports.projects, context);
    if (binding?.remoteWorkspaceId === undefined) return null;
    const { projectId, pluginType } = context;
    const history = this.histories.at({ projectId, pluginType, workChannelId: binding.remoteWorkspaceId });
    const messages = await history.read(reading).catch(unlessNotFound);
    return messages?.flatMap(({ entry }) => entry ?? []) ?? null;
  }

  async deleteHistory({ projectId }: GenerationContext, messageIds: readonly number[]): Promise<void> {
    const project = await this.ports.projects.getById(projectId);
    assertProjectRemoteAccess(project);
    // What an earlier server side had is the project's own now.
    if (project?.remoteProjectId !== undefined) await deleteMessages(this.ports.api, messageIds).catch(unlessNotFound);
  }

  recheckResult(job: { projectId: string; id: string }): Promise<boolean> {
    return this.recovery.recheck(job);
  }

  recoverPendingResults(openedProjectId?: string): Promise<void> {
    return this.recovery.recoverAll(openedProjectId);
  }

  private async followToEnd(
    job: RunningJob,
    accepted: PluginRequestAccepted,
    { context, onSpriteCuration }: MediaGenerateRequest,
  ): Promise<PluginStreamEvent> {
    const { api, stream } = this.ports;
    const recheck = async (identity: RequestIdentity) =>
      job.isOwnerHere() ? this.search.findOutcome(await job.identify(identity)) : null;
    const recheckEnd = async () => {
      const news = await recheck(accepted);
      return news && isOutcome(news.status) ? news : null;
    };
    const wait = { log: job.log, timeoutMs: MEDIA_RESULT_TIMEOUT_MS };

    const answered = new Set<string>();
    const keepReply = (openReply: QuestionReply | null, requestMessageId: number) => {
      if (openReply?.action === 'continue') answered.add(openReply.interactionId);
      return job.remember({ openReply, requestMessageId, answered: [...answered] });
    };

    job.followProgress();
    const endProgress = stream.subscribe(() => job.followProgress());
    try {
      return context.pluginType === 'sprite.sprite'
        ? await runSpriteCuration({
            ...wait,
            api,
            accepted,
            recheck,
            keepReply,
            onCuration: onSpriteCuration,
            isOwnerHere: () => job.isOwnerHere(),
          })
        : await awaitGenerationOutcome(accepted, { ...wait, recheck: recheckEnd });
    } finally {
      endProgress();
    }
  }
}
