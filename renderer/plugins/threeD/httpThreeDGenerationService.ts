import { z } from 'zod';
import { unlessNotFound } from '../../core/api/apiError';
import { optionalField } from '../../core/api/optionalField';
import { toUploadFilePart } from '../../core/api/toUploadFilePart';
import { ProjectId } from '../../core/ids';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { pluginTypeForServerKey } from '../../core/plugins/pluginServerKeys';
import { extensionFromUrl } from '../../projects/model/files/fileNames';
import type { GenerationContext } from '../../projects/model/generationContext';
import { readProjectHistoryPage } from '../../projects/model/projectHistory';
import { assertProjectRemoteAccess } from '../../projects/model/remoteAccess';
import { formatLocaleNumber } from '../../text';
import { awaitGenerationOutcome, awaitSharedOutcome } from '../generation/awaitOutcome';
import { deleteMessages, workChannelHistoryPath } from '../generation/channelHistory';
import { GenerationEnded } from '../generation/generationErrors';
import { GenerationJobs, type GenerationPorts, type RunningJob } from '../generation/generationJobs';
import { JobRecovery } from '../generation/jobRecovery';
import { buildPluginForm, type PluginFormFields, postPluginForm } from '../generation/pluginForm';
import { PluginRequestAccepted, PluginStreamEventData } from '../generation/serviceReplies';
import { projectHistories } from '../history/projectHistories';
import { historyBindingsStore } from '../historyBindingsStore';
import type { ModelNote, ModelPart } from './modelFiles';
import { ModelSearch, THREE_D_PATH } from './modelSearch';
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
  type ThreeDOperationResult,
  type ThreeDPictures,
  type ThreeDRequest,
} from './threeDGeneration';
import { AnimationPresetCatalog, RigCatalog, ThreeDHistoryItem, ThreeDHistoryPage } from './threeDRecords';

const THREE_D_RESULT_TIMEOUT_MS = 1_800_000;
const HISTORY_PAGE_SIZE = 24;

/** An earlier conversion is answered at once from the service's cache, as `result`. */
const CommandReply = PluginRequestAccepted.extend({ result: optionalField(z.string()) }).transform(
  ({ result, ...reply }) => (result ? { ...reply, content: { result } } : reply),
);

/** Where the server has the plugin of the project. */
interface ServerPlace {
  workChannelId: number | undefined;
  projectId: number;
}

interface Operation {
  label: string;
  /** How the history names the model that is made, and how many pictures it is made from. */
  prompt?: string;
  referenceCount?: number;
  /** Absent for one that makes a new model. */
  part?: ModelPart;
  /** What the new message tells of the request. */
  fields?: Record<string, string>;
  prepare(projectId: number): Promise<() => Promise<PluginRequestAccepted>>;
}

export class HttpThreeDGenerationService implements ThreeDGeneration {
  private readonly jobs: GenerationJobs;
  private readonly search: ModelSearch;
  private readonly recovery: JobRecovery;
  /** The work channel of each result that the history has shown, by the project and the result's message or address. */
  private readonly historyWorkspaces = new Map<string, number>();
  private readonly histories;

  constructor(private readonly ports: GenerationPorts) {
    this.histories = projectHistories(ports.api, async (...wanted) => {
      const { items: messages, ...page } = await readProjectHistoryPage(ports.api, ...wanted);
      return { ...page, messages };
    });
    this.jobs = new GenerationJobs(ports);
    this.search = new ModelSearch(ports);
    this.recovery = new JobRecovery(ports, this.jobs, this.search);
  }

  generate(request: GenerateModelRequest): Promise<ThreeDOperationResult> {
    const { context, viewMode, topology, images } = request;
    return this.run(request, {
      label: `3D model (${viewMode})`,
      prompt: `3D model (${topology})`,
      referenceCount: Object.keys(images).length,
      fields: { view_mode: viewMode, topology },
      prepare: async (projectId) => {
        const { workChannelId } = await this.placeOf(context, projectId);
        const pictures = await pictureFields(images);
        return this.form('', { workChannelId, projectId, ...pictures, viewMode, topology });
      },
    });
  }

  texture(request: TextureRequest): Promise<ThreeDOperationResult> {
    const { context, input, referenceType, images, pbr = false } = request;
    return this.run(request, {
      label: '3D texture',
      prompt: `3D texture${pbr ? ' (PBR)' : ''}`,
      referenceCount: Object.keys(images).length,
      fields: { mode: 'texture', reference_type: referenceType },
      prepare: async (projectId) => {
        const { workChannelId } = await this.placeOf(context, projectId, input);
        const pictures = await pictureFields(images);
        return this.form('/texture', { workChannelId, projectId, ...pictures, referenceType, input, pbr });
      },
    });
  }

  remesh(request: RemeshRequest): Promise<ThreeDOperationResult> {
    const { context, input, topology, faceLimit } = request;
    return this.run(request, {
      label: `3D remesh (${topology} · ${formatLocaleNumber(faceLimit)} faces)`,
      fields: { mode: 'remesh', topology },
      prepare: async (projectId) =>
        this.command('remesh', {
          input,
          topology,
          faceLimit,
          ...(await this.placeOfResult(context, projectId, input)),
        }),
    });
  }

  autoRig(request: AutoRigRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, versionKey, rigType } = request;
    return this.run(request, {
      label: `3D Auto Rig (${rigType})`,
      fields: { mode: 'auto_rig', rig_type: rigType, source_message_id: String(sourceMessageId) },
      prepare: async (projectId) => {
        const place = await this.placeOfResult(context, projectId, sourceMessageId);
        const body = { ...place, sourceMessageId, versionKey, rigType, spec: 'tripo', outFormat: 'glb' };
        console.info('[3d-auto-rig] HttpThreeDGenerationService POST', `${THREE_D_PATH}/auto-rig`, body);
        return this.command('auto-rig', body);
      },
    });
  }

  convert(request: ConvertRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier, format, name } = request;
    const animation = animationIdentifier || undefined;
    return this.run(request, {
      label: `3D convert (.${format}${animation ? ` · ${animation}` : ''})`,
      part: { of: sourceMessageId, format, ...(animation && { animation }), ...(name && { name }) },
      prepare: async (projectId) => {
        const place = await this.placeOfResult(context, projectId, sourceMessageId);
        const body = { sourceMessageId, format, ...place, ...(animation && { animationIdentifier: animation }) };
        return this.command('convert', body);
      },
    });
  }

  animationRetarget(request: AnimationRetargetRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier } = request;
    return this.run(request, {
      label: `3D Animation Retarget (${animationIdentifier})`,
      part: { of: sourceMessageId, animation: animationIdentifier },
      prepare: async (projectId) => {
        const place = await this.placeOfResult(context, projectId, sourceMessageId);
        const body = { ...place, sourceMessageId, animations: [animationIdentifier], outFormat: 'glb' };
        return this.command('animation-retarget', body);
      },
    });
  }

  listRigCatalogs(): Promise<RigCatalog[]> {
    return this.ports.api.get(`${THREE_D_PATH}/rig-catalogs`, z.array(RigCatalog));
  }

  listAnimationPresets(sourceMessageId: number): Promise<AnimationPresetCatalog> {
    return this.ports.api.get(
      `${THREE_D_PATH}/animation-presets?sourceMessageId=${sourceMessageId}`,
      AnimationPresetCatalog,
    );
  }

  async listHistory(context: GenerationContext, options: ThreeDHistoryOptions = {}): Promise<ThreeDHistoryPage | null> {
    const { remoteProjectId, workChannelId } = await this.readPlace(context);
    if (remoteProjectId !== undefined) {
      const items = await this.listProjectHistory(context, remoteProjectId, options).catch(unlessNotFound);
      return items && { items, nextCursor: null, hasNext: false };
    }
    if (workChannelId === undefined) return null;
    const { limit = HISTORY_PAGE_SIZE, cursor, sortOrder } = options;
    const path = workChannelHistoryPath(workChannelId, limit, { cursor, sortOrder });
    return this.ports.api.get(path, ThreeDHistoryPage).catch(unlessNotFound);
  }

  async deleteHistory(context: GenerationContext, messageIds: readonly number[]): Promise<void> {
    // Refuses what belongs to another account.
    const { remoteProjectId, workChannelId } = await this.readPlace(context);
    // What a server no longer has is the project's own.
    const isOnServer = remoteProjectId !== undefined || workChannelId !== undefined;
    if (isOnServer) await deleteMessages(this.ports.api, messageIds).catch(unlessNotFound);
  }

  recoverPendingOperations(openedProjectId?: string): Promise<void> {
    return this.recovery.recoverAll(openedProjectId);
  }

  private async run(
    { context, creditCost = 0, onAccepted }: ThreeDRequest,
    { label, prompt = label, referenceCount = 0, fields = {}, prepare, ...operation }: Operation,
  ): Promise<ThreeDOperationResult> {
    let { part } = operation;
    const order: ModelNote = { prompt, referenceCount, creditCost };
    try {
      const { made, ...result } = await this.jobs.run(context, { prompt: label, label }, async (job) => {
        const accepted = await job.send(async (projectId) => {
          if (projectId === null) throw new Error('This project is not linked to the server yet.');
          const post = await prepare(projectId);
          if (!part) {
            await job.remember({ order });
            return { post, trace: await job.traceMessage(projectId, fields) };
          }
          const { workChannelId } = await this.placeOfResult(context, projectId, part.of);
          const after = await job.findNewestMessageId(projectId);
          part = { ...part, ...(after !== null && { after: Math.max(after, part.of) }) };
          return { post, trace: this.tracePart(workChannelId, part) };
        });
        if (!part && accepted.workChannelMessageId != null) onAccepted?.(accepted.workChannelMessageId);
        const sent = { ...accepted, part };
        const outcome = await job.follow(sent, (known) => this.followToEnd(job, known));
        const { status, work_channel_message_id, data } = outcome;
        const workChannelMessageId = work_channel_message_id ?? accepted.workChannelMessageId ?? null;
        if (status !== 'completed') {
          throw new GenerationEnded(outcome, '3D operation', part ? null : workChannelMessageId);
        }
        const told = PluginStreamEventData.safeParse(data).data?.result ?? null;
        const made = await job.readResult(() => this.search.readResult({ ...sent, workChannelMessageId }, told, order));
        return { workChannelMessageId, ...made };
      });
      return { ...result, entry: made.kind === 'entry' ? made.entry : null };
    } catch (error) {
      console.error('3D operation failed.', { label, error });
      throw error;
    }
  }

  /** Finds a conversion or an animation whose reply was lost by its state in the model's message. */
  private tracePart(workChannelId: number, part: ModelPart) {
    const place = { workChannelId, workChannelMessageId: part.of };
    return {
      note: { workChannelId, requestMessageId: part.of, part },
      find: async () => {
        const state = await this.search.readState({ ...place, part });
        return state && state.status !== 'failed' ? { ...place, workChannelMessageId: state.messageId } : null;
      },
    };
  }

  private followToEnd(
    job: RunningJob,
    operation: PluginRequestAccepted & { part?: ModelPart },
  ): Promise<PluginStreamEvent> {
    const { asyncJobId, workChannelMessageId, part } = operation;
    const wait = {
      log: job.log,
      timeoutMs: THREE_D_RESULT_TIMEOUT_MS,
      recheck: async () => {
        if (!job.isOwnerHere()) return null;
        const outcome = await this.search.findOutcome(asyncJobId ? operation : await job.identify(operation));
        // This outcome was polled, not reported: the histories don't know yet that they are stale.
        if (outcome) {
          const { work_channel_id, work_channel_message_id } = outcome;
          historyBindingsStore.getState().invalidate(work_channel_id, work_channel_message_id);
        }
        return outcome;
      },
    };
    // Events can't be matched without a message id, nor by that of an older model: other jobs write into it as well.
    const isShared = workChannelMessageId == null ? part || asyncJobId : workChannelMessageId === part?.of;
    if (!isShared) return awaitGenerationOutcome(operation, wait);
    const isOwn = ({ data }: PluginStreamEvent) => {
      const url = PluginStreamEventData.safeParse(data).data?.result;
      if (!url || part?.format === undefined) return null;
      if (extensionFromUrl(url) !== `.${part.format}`) return false;
      // Two animations can have files of the same format, and a job's status can be polled.
      return part.animation === undefined && !asyncJobId ? true : null;
    };
    return awaitSharedOutcome(operation, { ...wait, isOwn });
  }

  private command(action: string, body: Record<string, unknown>) {
    return () => this.ports.api.post(`${THREE_D_PATH}/${action}`, body, CommandReply);
  }

  private form(action: string, fields: PluginFormFields) {
    const form = buildPluginForm(fields);
    return () => postPluginForm(this.ports.api, THREE_D_PATH + action, form);
  }

  private async listProjectHistory(
    { pluginType }: GenerationContext,
    remoteProjectId: number,
    { since, isDoubted }: ThreeDHistoryOptions,
  ): Promise<ThreeDHistoryItem[]> {
    const all = await this.histories
      .at({ remoteProjectId, category: 'THREE_DIMENSION_GENERATION' })
      .read({ since, isDoubted });
    const own = all.filter(({ pluginKey }) => pluginKey && pluginTypeForServerKey(pluginKey) === pluginType);
    for (const { id, workChannelId, content } of own) {
      if (!workChannelId) continue;
      this.historyWorkspaces.set(`${remoteProjectId}:${id}`, workChannelId);
      if (typeof content.result === 'string') {
        this.historyWorkspaces.set(`${remoteProjectId}:${content.result}`, workChannelId);
      }
    }
    // Skips invalid items.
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
  private async placeOf(context: GenerationContext, projectId: number, source?: string | number): Promise<ServerPlace> {
    const { workChannelId } = await this.readPlace(context);
    return { workChannelId: this.historyWorkspaces.get(`${projectId}:${source}`) ?? workChannelId, projectId };
  }

  private async placeOfResult(context: GenerationContext, projectId: number, source: string | number) {
    const { workChannelId } = await this.placeOf(context, projectId, source);
    if (workChannelId !== undefined) return { workChannelId, projectId };
    throw new Error('Run a generation first — this channel has no server workspace yet.');
  }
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
