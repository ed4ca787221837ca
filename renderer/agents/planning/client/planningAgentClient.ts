import type { ApiClient } from '../../../core/api/apiClient';
import { ApiError, unlessNotFound } from '../../../core/api/apiError';
import { serviceNow } from '../../../core/api/serviceClock';
import { ProjectId } from '../../../core/ids';
import type { PluginStream } from '../../../core/pluginStreamClient';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { isChannelDeleted } from '../../../plugins/generation/channelHistory';
import { isOutcome } from '../../../plugins/generation/correlation';
import { GenerationUnanswered } from '../../../plugins/generation/generationErrors';
import { findSent, type SentSearch, sendOnce } from '../../../plugins/generation/sentRequest';
import { StreamLog } from '../../../plugins/generation/streamLog';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import { linkChannelWorkspace, savePluginBindingWorkspace } from '../../../projects/link/remoteWorkspaces';
import { sendForProject } from '../../../projects/link/sendForProject';
import { type ReadSession, SessionSnapshot } from '../../../projects/link/sessionSnapshot';
import type { Project } from '../../../projects/model/project';
import type { ProjectSync } from '../../../projects/model/projectServices';
import { assertProjectRemoteAccess } from '../../../projects/model/remoteAccess';
import type { ProjectRepository, WorkChannelRepository } from '../../../projects/model/repositories';
import type { WorkChannel } from '../../../projects/model/workChannel';
import type { AgentModel } from '../../codeAgent/agentRequests';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import { resolveAgentModelSelection } from '../modelSelection';
import type {
  PlanConversation,
  PlanCurationReply,
  PlanHistoryPage,
  PlanningAgent,
  PlanningDocument,
  PlanningState,
  PlanPrompt,
  PlanTurn,
  PlanTurnResult,
  SaidBefore,
} from '../planningAgent';
import { PlanConversations } from './planConversations';
import { findFirstTurn, findNextTurn, lookUpPlanTurn, type PlanTurnPlace, readPlanHistoryPage } from './planHistory';
import {
  PlanApi,
  type PlanAttachment,
  type PlanContinue,
  type PlanDocumentItem,
  type PlanStart,
  wireAnswers,
} from './planRequests';
import { planText } from './planTexts';
import { awaitPlanOutcome, PLAN_OUTCOME_TIMEOUT_MS, planTurnResult } from './planTurn';
import { assertUploadable } from './planUploads';

const NO_HISTORY: PlanHistoryPage = { items: [], nextCursor: null, hasNext: false };

interface PlanningParts {
  api: ApiClient;
  stream: PluginStream;
  projects: Pick<ProjectRepository, 'getById' | 'save'>;
  workChannels: Pick<WorkChannelRepository, 'listByProject' | 'save'>;
  projectSync?: Pick<ProjectSync, 'ensureProjectLinked' | 'linkAnew' | 'renameRemoteChannel'>;
  session: ReadSession;
  scopedFs: Pick<ScopedFileSystem, 'vaultCacheDir' | 'downloadToFile' | 'readTextFile' | 'delete'>;
  /** Answers conversations that belong to no project. */
  offline: PlanningAgent;
  onProjectsChanged(): void;
}

/**
 * The planning agent of the service. Each conversation is a work channel there. One that was deleted there is no failure:
 * people go on with what the project keeps of it.
 */
export class PlanningAgentClient implements PlanningAgent {
  private readonly api: PlanApi;
  private readonly conversations: PlanConversations;

  constructor(private readonly parts: PlanningParts) {
    this.api = new PlanApi(parts.api);
    this.conversations = new PlanConversations(parts.api);
  }

  listModels(): Promise<AgentModel[]> {
    return this.api.listModels();
  }

  createInitialMessages(channelName: string): ChatMessage[] {
    return this.parts.offline.createInitialMessages(channelName);
  }

  createInitialState(): PlanningState {
    return this.parts.offline.createInitialState();
  }

  async processTurn(prompt: PlanPrompt): Promise<PlanTurnResult> {
    const { context, text, files = [], selection } = prompt;
    if (!context) return this.parts.offline.processTurn(prompt);
    assertUploadable(files);
    const choice = resolveAgentModelSelection(await this.api.listModels(), selection);
    let uploads: PlanAttachment[] = [];
    let isTaken = false;
    /** Its next channel takes the place of this one. */
    let isChannelDeleted = false;
    const sendTo = async (projectId: number | null, session: SessionSnapshot) => {
      if (projectId === null) {
        throw new Error(planText('프로젝트를 서버에 연결하지 못했습니다. 잠시 후 다시 시도해 주세요.'));
      }
      const workChannelId = isChannelDeleted ? null : await this.workspaceId(context);
      uploads = await this.upload(workChannelId, files);
      const content = [
        ...(text.trim() ? [{ type: 'text' as const, text }] : []),
        ...uploads.map(({ attachmentId, fileName: label }) => ({ type: 'attachment' as const, attachmentId, label })),
      ];
      session.assertActive();
      const request = { ...choice, userInput: { content }, projectId, workChannelId: workChannelId ?? undefined };
      const accepted = await this.send({ action: 'start', ...request }, prompt, { text });
      isTaken = true;
      return accepted;
    };
    try {
      return await this.run(prompt, context, (session) => {
        const send = () =>
          sendForProject(this.parts.projectSync, context.projectId, (projectId) => sendTo(projectId, session));
        return send().catch(async (refusal) => {
          isChannelDeleted = await this.isDeletedThere(context, refusal);
          if (!isChannelDeleted) throw refusal;
          return send();
        });
      });
    } catch (error) {
      // The agent may still be reading what came with a request that it took, or may have taken.
      if (!isTaken && !(error instanceof GenerationUnanswered)) await this.discard(uploads);
      throw error;
    }
  }

  async continueCuration(reply: PlanCurationReply): Promise<PlanTurnResult> {
    const { context, state, answers } = reply;
    if (!context) return this.parts.offline.continueCuration(reply);
    const { pendingCuration } = state;
    if (!pendingCuration) throw new Error(planText('이 질문들은 더 이상 답변을 기다리지 않습니다.'));
    return this.listen(async (log, session) => {
      const workChannelId = await this.workspaceId(context);
      if (workChannelId === null) throw new Error(planText('Plan 작업 채널을 찾을 수 없습니다.'));
      session.assertActive();
      const { interactionId: answered, workChannelMessageId } = pendingCuration;
      const input = { type: 'curation_answers' as const, answers: wireAnswers(answers) };
      const request: PlanContinue = { action: 'continue', workChannelId, ...pendingCuration, input };
      const taken = this.send(request, reply, { text: '', answered }).catch((failure: unknown) => {
        if (!(failure instanceof GenerationUnanswered)) throw failure;
        // The agent takes its answers once, and else waits for them forever: a duplicate is refused.
        session.assertActive();
        return this.api.send(request).catch(() => Promise.reject(failure));
      });
      const refused = taken.then((accepted) => {
        reply.onAccepted?.(accepted.workChannelMessageId);
        return new Promise<never>(() => {});
      });
      const following = new AbortController();
      const { signal } = following;
      try {
        // The agent goes on at once, and the reply can take its time.
        const place = { workChannelId, workChannelMessageId, answered };
        return await Promise.race([refused, this.follow(reply, place, { log, session, signal })]);
      } finally {
        following.abort();
      }
    });
  }

  /** What was written before isn't told again: the answer comes as a whole. */
  async followTurn({ onText: _, ...turn }: PlanTurn, said: SaidBefore): Promise<PlanTurnResult | null> {
    const { context } = turn;
    if (!context) return null;
    const accepted = await this.findPlace(turn, context, said);
    if (!accepted) return null;
    turn.onAccepted?.(accepted.workChannelMessageId);
    return this.listen(async (log, session) => {
      const { askedAt } = await lookUpPlanTurn(this.parts.api, accepted).catch(() => ({ askedAt: null }));
      const age = askedAt === null ? 0 : Math.max(serviceNow() - askedAt, 0);
      // Its end may have come before anybody listened.
      log.hasGap = true;
      return this.follow(turn, accepted, { log, session, timeoutMs: Math.max(PLAN_OUTCOME_TIMEOUT_MS - age, 0) });
    });
  }

  async listConversations(
    { projectId, pluginType }: Pick<ChatContext, 'projectId' | 'pluginType'>,
    reading?: HistoryReading,
  ): Promise<PlanConversation[]> {
    const remoteProjectId = (await this.readProject(projectId))?.remoteProjectId;
    if (remoteProjectId === undefined) return [];
    return (await this.conversations.list(remoteProjectId, pluginType, reading).catch(unlessNotFound)) ?? [];
  }

  async listDocuments(context: ChatContext): Promise<PlanningDocument[]> {
    const workChannelId = await this.workspaceId(context);
    if (workChannelId === null) return [];
    const items = await this.api.listDocuments(workChannelId).catch(unlessNotFound);
    const documents = await Promise.all((items ?? []).map((item) => this.readDocument(item)));
    return documents.filter((document) => document !== null);
  }

  /** From the page itself, or by the host where the address lets no page read it. */
  async readDocumentMarkdown(url: string): Promise<string> {
    const reply = await fetch(url).catch(() => null);
    if (!reply) return this.download(url);
    if (!reply.ok) throw new Error(`Could not load planning document (${reply.status}).`);
    return reply.text();
  }

  private async download(url: string): Promise<string> {
    const { scopedFs } = this.parts;
    const folder = (await scopedFs.vaultCacheDir()).replace(/[\\/]+$/, '');
    const path = `${folder}/documents/${crypto.randomUUID()}.md`;
    try {
      await scopedFs.downloadToFile(url, path);
      return await scopedFs.readTextFile(path);
    } finally {
      await scopedFs.delete(path).catch(() => {});
    }
  }

  async listMessages(...[context, page]: Parameters<PlanningAgent['listMessages']>): Promise<PlanHistoryPage> {
    const workChannelId = await this.workspaceId(context);
    if (workChannelId === null) return NO_HISTORY;
    return (await readPlanHistoryPage(this.parts.api, workChannelId, page).catch(unlessNotFound)) ?? NO_HISTORY;
  }

  async renameDocument(context: ChatContext, id: string, expectedVersion: number, name: string): Promise<void> {
    await this.api.renameDocument(await this.documentChannel(context), id, expectedVersion, name);
  }

  async deleteDocument(context: ChatContext, id: string, expectedVersion: number): Promise<void> {
    await this.api.deleteDocument(await this.documentChannel(context), id, expectedVersion);
  }

  /** The conversation's work channel on the service; null before its first turn. */
  async workspaceId(context: ChatContext): Promise<number | null> {
    const { projectId, pluginType, planningRemoteWorkspaceId, planningWorkChannelId, legacyWorkChannelId } = context;
    const project = await this.readProject(projectId);
    const binding = planningWorkChannelId ? undefined : project?.pluginBindings[pluginType];
    const channel = await this.findChannel(projectId, planningWorkChannelId ?? legacyWorkChannelId);
    // What the project keeps of it is newer: it may have been linked anew.
    if (planningRemoteWorkspaceId === undefined || channel) {
      return binding?.remoteWorkspaceId ?? channel?.remoteWorkspaceId ?? null;
    }
    if (project?.remoteProjectId === undefined) throw new Error('Planning project is not linked to the server.');
    return planningRemoteWorkspaceId;
  }

  private run(
    turn: PlanTurn,
    context: ChatContext,
    send: (session: SessionSnapshot) => Promise<PlanTurnPlace>,
  ): Promise<PlanTurnResult> {
    return this.listen(async (log, session) => {
      const accepted = await send(session);
      // First where the conversation is: without it a start finds no message by its number.
      await this.keepWorkspace(context, accepted.workChannelId);
      turn.onAccepted?.(accepted.workChannelMessageId);
      return this.follow(turn, accepted, { log, session });
    });
  }

  /** The stream is listened to before anything is sent: an answer can be faster than the reply to its request. */
  private async listen<T>(work: (log: StreamLog, session: SessionSnapshot) => Promise<T>): Promise<T> {
    const { stream } = this.parts;
    const session = new SessionSnapshot(this.parts.session);
    const log = new StreamLog(stream);
    try {
      await stream.ensureStarted();
      return await work(log, session);
    } finally {
      log.close();
    }
  }

  private async follow(
    turn: PlanTurn,
    accepted: PlanTurnPlace,
    { session, ...heard }: { log: StreamLog; session: SessionSnapshot; timeoutMs?: number; signal?: AbortSignal },
  ): Promise<PlanTurnResult> {
    // The service tells other accounts nothing.
    const isOwnerHere = () => this.parts.session().accountId === session.accountId;
    const lookUp = async () => (isOwnerHere() ? (await lookUpPlanTurn(this.parts.api, accepted)).outcome : null);
    const { onAnswer } = turn;
    const outcome = await awaitPlanOutcome({
      ...heard,
      accepted,
      listener: turn,
      lookUp,
      onAnswer: onAnswer && ((event) => onAnswer(planTurnResult(event, accepted, turn.state))),
    });
    return planTurnResult(outcome, accepted, turn.state);
  }

  /** A reply can be lost on its way, and what the service has taken is paid for: its history knows. */
  private async send(
    request: PlanStart | PlanContinue,
    turn: PlanTurn,
    said: Pick<SaidBefore, 'text' | 'answered'>,
  ): Promise<PlanTurnPlace> {
    const search = await this.searchFor(turn, said);
    await turn.onSend?.();
    return sendOnce<PlanTurnPlace>(() => this.api.send(request), search);
  }

  /** Where a turn stands that was sent before; null when the service has never got it. */
  private async findPlace(
    turn: PlanTurn,
    context: ChatContext,
    { workChannelMessageId, isUnsent, ...said }: SaidBefore,
  ): Promise<PlanTurnPlace | null> {
    if (workChannelMessageId !== undefined) {
      const workChannelId = await this.workspaceId(context);
      if (workChannelId === null) throw new Error(planText('Plan 작업 채널을 찾을 수 없습니다.'));
      return { workChannelId, workChannelMessageId, answered: said.answered };
    }
    const search = await this.searchFor(turn, said);
    // While it may be at work, a service that lists no running work can have it all the same.
    const isOver = isUnsent || (said.sentAt !== undefined && serviceNow() - said.sentAt > PLAN_OUTCOME_TIMEOUT_MS);
    const found = isOver ? await search?.find() : ((search && (await findSent(search))) ?? undefined);
    if (found === undefined && !isUnsent) throw new GenerationUnanswered(null);
    if (!found) return null;
    await this.keepWorkspace(context, found.workChannelId);
    return found;
  }

  /** How the turn is found when the reply to it is lost; undefined where there is nothing to look in. */
  private async searchFor(
    { context, lastTurnId = 0 }: PlanTurn,
    said: Omit<SaidBefore, 'workChannelMessageId'>,
  ): Promise<SentSearch<PlanTurnPlace> | undefined> {
    if (!context) return undefined;
    const workChannelId = await this.workspaceId(context);
    return {
      find: () =>
        workChannelId === null
          ? this.findFirstTurn(context, said)
          : findNextTurn(this.parts.api, workChannelId, lastTurnId, said.answered),
      onNews: (look) =>
        // Its words tell nothing, and are many.
        this.parts.stream.subscribe(({ work_channel_id, status }) => {
          if (work_channel_id === workChannelId && isOutcome(status)) look();
        }),
    };
  }

  /** Only the service knows which conversation a first request has begun. */
  private async findFirstTurn({ projectId }: ChatContext, said: Pick<SaidBefore, 'text' | 'sentAt'>) {
    const [project, channels] = await Promise.all([
      this.readProject(projectId),
      this.parts.workChannels.listByProject(projectId),
    ]);
    // Nothing can have been sent for a project that the service doesn't have.
    if (project?.remoteProjectId === undefined) return null;
    const linked = [...Object.values(project.pluginBindings), ...channels];
    const known = new Set(linked.map((each) => each?.remoteWorkspaceId));
    return findFirstTurn(this.parts.api, project.remoteProjectId, said, known);
  }

  /** Whether the conversation's channel was deleted elsewhere: it would refuse every request. */
  private async isDeletedThere(context: ChatContext, refusal: unknown): Promise<boolean> {
    if (!(refusal instanceof ApiError && refusal.status === 404)) return false;
    const { projectId, planningRemoteWorkspaceId, planningWorkChannelId } = context;
    // A conversation that only the service had has no record here that could name another channel.
    const isKeptHere =
      planningRemoteWorkspaceId === undefined || (await this.findChannel(projectId, planningWorkChannelId));
    const workChannelId = isKeptHere ? await this.workspaceId(context) : null;
    return workChannelId !== null && isChannelDeleted(this.parts.api, workChannelId);
  }

  /** Best effort: without the link the conversation is still found among those of the project. */
  private async keepWorkspace(context: ChatContext, workChannelId: number): Promise<void> {
    const { projects, workChannels, projectSync, onProjectsChanged } = this.parts;
    const { projectId, planningRemoteWorkspaceId, planningWorkChannelId } = context;
    try {
      const channel = await this.findChannel(projectId, planningWorkChannelId);
      if (planningRemoteWorkspaceId !== undefined && !channel) return;
      if (planningWorkChannelId) {
        await linkChannelWorkspace(workChannels, channel, workChannelId, projectSync, onProjectsChanged);
      } else {
        await savePluginBindingWorkspace(projects, context, workChannelId, onProjectsChanged);
      }
    } catch (error) {
      console.warn('Could not keep the work channel of a planning conversation; its turn goes on.', error);
    }
  }

  private async upload(workChannelId: number | null, files: readonly File[]): Promise<PlanAttachment[]> {
    if (files.length === 0) return [];
    if (workChannelId === null) {
      throw new Error(planText('첨부파일은 게임 기획 대화를 시작한 뒤 사용할 수 있습니다.'));
    }
    const results = await Promise.allSettled(files.map((file) => this.api.upload(workChannelId, file)));
    const uploaded = results.flatMap((result) => (result.status === 'fulfilled' ? result.value : []));
    const failed = results.find((result) => result.status === 'rejected');
    if (!failed) return uploaded;
    await this.discard(uploaded);
    throw failed.reason;
  }

  private async discard(uploads: readonly PlanAttachment[]): Promise<void> {
    await Promise.allSettled(uploads.map((upload) => this.api.deleteUpload(upload)));
  }

  private async readDocument({
    documentId,
    name,
    updatedAt,
    ...item
  }: PlanDocumentItem): Promise<PlanningDocument | null> {
    const current = item.versions.find(({ isCurrent }) => isCurrent);
    if (!current) return null;
    return {
      id: String(documentId),
      name,
      markdown: await this.readDocumentMarkdown(current.downloadUrl),
      version: item.currentVersion,
      updatedAt,
      downloadUrl: current.downloadUrl,
      versions: item.versions.map(({ version, createdAt, downloadUrl, isCurrent, changeSummary }) => ({
        version,
        createdAt,
        downloadUrl,
        isCurrent,
        ...(changeSummary && { changeSummary }),
      })),
    };
  }

  private async documentChannel(context: ChatContext): Promise<number> {
    const workChannelId = await this.workspaceId(context);
    if (workChannelId === null) throw new Error(planText('문서 작업 채널을 찾을 수 없습니다.'));
    return workChannelId;
  }

  /** Refuses what belongs to another account. */
  private async readProject(projectId: string): Promise<Project | null> {
    const project = await this.parts.projects.getById(ProjectId.parse(projectId));
    assertProjectRemoteAccess(project);
    return project;
  }

  private async findChannel(projectId: string, channelId: string | undefined): Promise<WorkChannel | undefined> {
    if (!channelId) return undefined;
    return (await this.parts.workChannels.listByProject(projectId)).find(({ id }) => id === channelId);
  }
}
