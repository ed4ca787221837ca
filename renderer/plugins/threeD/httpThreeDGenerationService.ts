import { z } from 'zod';
import { toUploadFilePart } from '../../account/auth/toUploadFilePart';
import type { ApiMultipartForm } from '../../core/api/apiClient';
import { ProjectId } from '../../core/ids';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { pluginTypeForServerKey } from '../../core/plugins/pluginServerKeys';
import type { GenerationContext } from '../../projects/model/generationContext';
import { listAllProjectHistory } from '../../projects/model/projectHistory';
import type { QueueJob } from '../../projects/model/queueJob';
import { assertProjectRemoteAccess } from '../../projects/model/remoteAccess';
import { formatLocaleNumber } from '../../text';
import { awaitGenerationOutcome, awaitSharedOutcome } from '../generation/awaitOutcome';
import { deleteMessages, workChannelHistoryPath } from '../generation/channelHistory';
import {
  endedWithoutResult,
  GenerationUnanswered,
  mayHaveArrived,
  type RequestIdentity,
} from '../generation/generationErrors';
import { GenerationJobs, type GenerationPorts, type RunningJob } from '../generation/generationJobs';
import { type JobEnding, JobRecovery } from '../generation/jobRecovery';
import { buildPluginForm, type PluginFormFields, postPluginForm } from '../generation/pluginForm';
import { PluginRequestAccepted, PluginStreamEventData } from '../generation/serviceReplies';
import {
  type AnimationRetargetRequest,
  type AutoRigRequest,
  type ConvertRequest,
  type GenerateModelRequest,
  PICTURE_SLOTS,
  type RemeshRequest,
  type TextureRequest,
  type ThreeDGeneration,
  type ThreeDHistoryOptions,
  ThreeDOperationEnded,
  type ThreeDOperationResult,
  type ThreeDPictures,
} from './threeDGeneration';
import { AnimationPresetCatalog, RigCatalog, ThreeDHistoryItem, ThreeDHistoryPage } from './threeDRecords';

const THREE_D_RESULT_TIMEOUT_MS = 1_800_000;
const HISTORY_PAGE_SIZE = 24;
const PATH = '/plugins/3d-generator';

/** A conversion that was made before comes at once, as `result`. */
const CommandReply = PluginRequestAccepted.extend({ result: z.string().nullish() });

const ThreeDJobStatus = z.object({
  asyncJobId: z.string().min(1),
  jobStatus: z.string(),
  workChannelId: z.int(),
  workChannelMessageId: z.int(),
  failureCode: z.string().nullish(),
  failureStage: z.string().nullish(),
});

/** Any other status runs on. */
const JOB_OUTCOMES: ReadonlyMap<string, string> = new Map([
  ['completed', 'completed'],
  ['succeeded', 'completed'],
  ['failed', 'failed'],
  ['cancelled', 'cancelled'],
  ['canceled', 'cancelled'],
]);

/** A job of the service, as it was begun. */
interface ServerJob extends RequestIdentity {
  asyncJobId?: string | null;
}

/** Where the server has the plugin of the project. */
interface ServerPlace {
  workChannelId: number | undefined;
  projectId: number;
}

export class HttpThreeDGenerationService implements ThreeDGeneration {
  private readonly jobs: GenerationJobs;
  private readonly recovery: JobRecovery;
  /** The work channel of each result that the history has shown, by the project and the result's message or address. */
  private readonly historyWorkspaces = new Map<string, number>();

  constructor(private readonly ports: GenerationPorts) {
    this.jobs = new GenerationJobs(ports);
    this.recovery = new JobRecovery(ports, this.jobs, {
      isWanted: ({ remoteThreeD }, accountId) => remoteThreeD?.accountId === accountId,
      lookUp: (job) => this.endingOf(job),
    });
  }

  generate({ context, viewMode, topology, images }: GenerateModelRequest): Promise<ThreeDOperationResult> {
    return this.run(context, `3D model (${viewMode})`, async (job) => {
      const { workChannelId, projectId } = await this.placeOf(context);
      const pictures = await pictureFields(images);
      const form = buildPluginForm({ workChannelId, projectId, ...pictures, viewMode, topology });
      return this.postForm(job, PATH, form);
    });
  }

  texture({ context, input, referenceType, images, pbr = false }: TextureRequest): Promise<ThreeDOperationResult> {
    return this.run(context, '3D texture', async (job) => {
      const { workChannelId, projectId } = await this.placeOf(context, input);
      const pictures = await pictureFields(images);
      const form = buildPluginForm({ workChannelId, projectId, ...pictures, referenceType, input, pbr });
      return this.postForm(job, `${PATH}/texture`, form);
    });
  }

  remesh({ context, input, topology, faceLimit }: RemeshRequest): Promise<ThreeDOperationResult> {
    const label = `3D remesh (${topology} · ${formatLocaleNumber(faceLimit)} faces)`;
    return this.run(context, label, async (job) =>
      this.command(job, 'remesh', { input, topology, faceLimit, ...(await this.placeOfResult(context, input)) }),
    );
  }

  convert(request: ConvertRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier, format } = request;
    const label = `3D convert (.${format}${animationIdentifier ? ` · ${animationIdentifier}` : ''})`;
    return this.run(
      context,
      label,
      async (job) => {
        const place = await this.placeOfResult(context, sourceMessageId);
        const body = { sourceMessageId, format, ...place, ...(animationIdentifier && { animationIdentifier }) };
        const { result, ...reply } = await this.command(job, 'convert', body);
        return result ? { ...reply, content: { result } } : reply;
      },
      sourceMessageId,
    );
  }

  autoRig({ context, sourceMessageId, versionKey, rigType }: AutoRigRequest): Promise<ThreeDOperationResult> {
    return this.run(context, `3D Auto Rig (${rigType})`, async (job) => {
      const place = await this.placeOfResult(context, sourceMessageId);
      const body = { ...place, sourceMessageId, versionKey, rigType, spec: 'tripo', outFormat: 'glb' };
      console.info('[3d-auto-rig] HttpThreeDGenerationService POST', `${PATH}/auto-rig`, body);
      return this.command(job, 'auto-rig', body);
    });
  }

  animationRetarget(request: AnimationRetargetRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier } = request;
    return this.run(
      context,
      `3D Animation Retarget (${animationIdentifier})`,
      async (job) => {
        const place = await this.placeOfResult(context, sourceMessageId);
        const body = { ...place, sourceMessageId, animations: [animationIdentifier], outFormat: 'glb' };
        return this.command(job, 'animation-retarget', body);
      },
      sourceMessageId,
    );
  }

  listRigCatalogs(): Promise<RigCatalog[]> {
    return this.ports.api.get(`${PATH}/rig-catalogs`, z.array(RigCatalog));
  }

  listAnimationPresets(sourceMessageId: number): Promise<AnimationPresetCatalog> {
    return this.ports.api.get(`${PATH}/animation-presets?sourceMessageId=${sourceMessageId}`, AnimationPresetCatalog);
  }

  async listHistory(context: GenerationContext, options: ThreeDHistoryOptions = {}): Promise<ThreeDHistoryPage> {
    const { remoteProjectId, workChannelId } = await this.readPlace(context);
    if (remoteProjectId !== undefined) {
      return { items: await this.listProjectHistory(context, remoteProjectId), nextCursor: null, hasNext: false };
    }
    if (workChannelId === undefined) return { items: [], nextCursor: null, hasNext: false };
    const { limit = HISTORY_PAGE_SIZE, cursor, sortOrder } = options;
    return this.ports.api.get(workChannelHistoryPath(workChannelId, limit, { cursor, sortOrder }), ThreeDHistoryPage);
  }

  async deleteHistory(context: GenerationContext, messageIds: readonly number[]): Promise<void> {
    // Refuses what belongs to another account.
    await this.readPlace(context);
    await deleteMessages(this.ports.api, messageIds);
  }

  recoverPendingOperations(): Promise<void> {
    return this.recovery.recoverAll();
  }

  private async run(
    context: GenerationContext,
    label: string,
    send: (job: RunningJob) => Promise<PluginRequestAccepted>,
    /** The message that the work may be written into. */
    sourceMessageId?: number,
  ): Promise<ThreeDOperationResult> {
    try {
      return await this.jobs.run(context, { prompt: label, label }, async (job) => {
        const accepted = await send(job);
        await job.accepted(accepted, remoteJobOf(accepted, job));
        const isShared = accepted.asyncJobId && accepted.workChannelMessageId === sourceMessageId;
        const awaitOutcome = isShared ? awaitSharedOutcome : awaitGenerationOutcome;
        const outcome = await awaitOutcome(accepted, {
          log: job.log,
          timeoutMs: THREE_D_RESULT_TIMEOUT_MS,
          recheck: async () => (job.isOwnerHere() ? this.lookUp(accepted) : null),
        });
        const { status, work_channel_id, work_channel_message_id, data } = outcome;
        const workChannelMessageId = work_channel_message_id ?? accepted.workChannelMessageId ?? null;
        if (status !== 'completed') {
          const message = endedWithoutResult(status, work_channel_id, '3D operation');
          throw new ThreeDOperationEnded(
            message,
            workChannelMessageId === sourceMessageId ? null : workChannelMessageId,
          );
        }
        const url = PluginStreamEventData.safeParse(data).data?.result ?? null;
        return { value: { workChannelMessageId, resultUrl: url }, url };
      });
    } catch (error) {
      console.error('3D operation failed.', { label, error });
      throw error;
    }
  }

  private command(job: RunningJob, action: string, body: Record<string, unknown>) {
    job.session.assertActive();
    return this.ports.api.post(`${PATH}/${action}`, body, CommandReply).catch(unanswered);
  }

  private postForm(job: RunningJob, path: string, form: ApiMultipartForm): Promise<PluginRequestAccepted> {
    job.session.assertActive();
    return postPluginForm(this.ports.api, path, form).catch(unanswered);
  }

  /**
   * What has become of the job; null while it runs, and when the answer is about another one. The channel's history
   * can't tell: work on a model is written into the message of the model, which was completed before.
   */
  private async lookUp(job: ServerJob): Promise<PluginStreamEvent | null> {
    const { api, session } = this.ports;
    const { asyncJobId, workChannelId, workChannelMessageId } = job;
    if (!asyncJobId) return null;
    const { sessionEpoch } = session();
    const found = await api.get(`${PATH}/jobs/${encodeURIComponent(asyncJobId)}`, ThreeDJobStatus);
    const isSame =
      found.asyncJobId === asyncJobId &&
      found.workChannelId === workChannelId &&
      (workChannelMessageId == null || found.workChannelMessageId === workChannelMessageId);
    const status = JOB_OUTCOMES.get(found.jobStatus);
    if (!isSame || !status || session().sessionEpoch !== sessionEpoch) return null;
    const { failureCode, failureStage } = found;
    return {
      status,
      work_channel_id: found.workChannelId,
      work_channel_message_id: found.workChannelMessageId,
      data: { failureCode, failureStage },
    };
  }

  private async endingOf({ remoteThreeD }: QueueJob): Promise<JobEnding | null> {
    const outcome = remoteThreeD && (await this.lookUp(remoteThreeD));
    switch (outcome?.status) {
      case undefined:
        return null;
      case 'completed':
        return { status: 'succeeded', progress: 100, errorMessage: undefined };
      case 'cancelled':
        return { status: 'canceled', errorMessage: undefined };
      default:
        return { status: 'failed', errorMessage: '3D operation failed.' };
    }
  }

  private async listProjectHistory(
    { pluginType }: GenerationContext,
    remoteProjectId: number,
  ): Promise<ThreeDHistoryItem[]> {
    const all = await listAllProjectHistory(this.ports.api, remoteProjectId, 'THREE_DIMENSION_GENERATION');
    const own = all.filter(({ pluginKey }) => pluginKey && pluginTypeForServerKey(pluginKey) === pluginType);
    for (const { id, workChannelId, content } of own) {
      if (!workChannelId) continue;
      this.historyWorkspaces.set(`${remoteProjectId}:${id}`, workChannelId);
      if (typeof content.result === 'string') {
        this.historyWorkspaces.set(`${remoteProjectId}:${content.result}`, workChannelId);
      }
    }
    // One that can't be understood hides no other.
    return own.flatMap((item) => ThreeDHistoryItem.safeParse({ ...item, id: Number(item.id) }).data ?? []);
  }

  /** What the project knows of its server side; refuses what belongs to another account. */
  private async readPlace({ projectId, pluginType }: GenerationContext) {
    const project = await this.ports.projects.getById(ProjectId.parse(projectId));
    assertProjectRemoteAccess(project);
    return {
      remoteProjectId: project?.remoteProjectId,
      workChannelId: project?.pluginBindings[pluginType]?.remoteWorkspaceId,
    };
  }

  /** The result's own work channel, where the history has shown it. */
  private async placeOf(context: GenerationContext, source?: string | number): Promise<ServerPlace> {
    const { remoteProjectId, workChannelId } = await this.readPlace(context);
    const projectId = (await this.ports.projectSync?.ensureProjectLinked(context.projectId)) ?? remoteProjectId;
    if (projectId === undefined) throw new Error('This project is not linked to the server yet.');
    return { workChannelId: this.historyWorkspaces.get(`${projectId}:${source}`) ?? workChannelId, projectId };
  }

  private async placeOfResult(context: GenerationContext, source: string | number): Promise<ServerPlace> {
    const place = await this.placeOf(context, source);
    if (place.workChannelId !== undefined) return place;
    throw new Error('Run a generation first — this channel has no server workspace yet.');
  }
}

/** The operation may have begun all the same, and be paid for. */
function unanswered(failure: unknown): never {
  throw mayHaveArrived(failure) ? new GenerationUnanswered(failure) : failure;
}

/** The pictures with the names that the service has for their sides. */
async function pictureFields(pictures: ThreeDPictures): Promise<PluginFormFields> {
  const given = PICTURE_SLOTS.flatMap((slot) => {
    const file = pictures[slot];
    return file ? [{ field: slot === 'image' ? slot : `${slot}Image`, file }] : [];
  });
  const parts = await Promise.all(
    given.map(async ({ field, file }) => [field, [await toUploadFilePart(file)]] as const),
  );
  return Object.fromEntries(parts);
}

/** What the next start needs to ask for the job, as the account that has begun it. */
function remoteJobOf(
  { asyncJobId, workChannelId, workChannelMessageId }: PluginRequestAccepted,
  { session }: RunningJob,
): Pick<QueueJob, 'remoteThreeD'> {
  if (!asyncJobId || session.accountId === null || !session.isCurrent()) return {};
  return { remoteThreeD: { asyncJobId, workChannelId, workChannelMessageId, accountId: session.accountId } };
}
