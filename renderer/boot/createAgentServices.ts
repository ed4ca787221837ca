import { UnifiedAgentEventStream } from '../agents/codeAgent/agentEventStream';
import { AgentTaskJournal } from '../agents/codeAgent/agentTaskJournal';
import { UnifiedAgentApi } from '../agents/codeAgent/unifiedAgentApi';
import { UnifiedCodeAgent } from '../agents/codeAgent/unifiedCodeAgent';
import { MockCodeAgent } from '../agents/offline/mockCodeAgent';
import { MockPlanningAgent } from '../agents/offline/mockPlanningAgent';
import { PlanningAgentClient } from '../agents/planning/client/planningAgentClient';
import { PlanTurnJournal } from '../agents/planning/state/planTurnJournal';
import { ChatSessionFileStore } from '../agents/sessions/chatSessionFileStore';
import type { ApiClient } from '../core/api/apiClient';
import type { PluginStream } from '../core/pluginStreamClient';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import { ProjectDataRevisionStore } from '../projects/model/revisionStores';
import type { WithoutHost } from '../withoutHost';

interface Parts extends Pick<AppServices, 'scopedFs' | 'projects' | 'workChannels' | 'projectSync'> {
  withoutHost: WithoutHost | null;
  api: ApiClient;
  /** Without one the service's agents are out of reach, and offline ones answer. */
  stream: PluginStream | undefined;
}

type AgentServices = Pick<
  AppServices,
  'chatSessions' | 'codeAgent' | 'planningAgent' | 'planTurnJournal' | 'unifiedCodeAgent' | 'godotEditorAgent'
>;

/** The agents that people talk with, and what keeps their conversations. */
export function createAgentServices({ withoutHost, scopedFs, api, stream, ...stores }: Parts): AgentServices {
  const offline = new MockPlanningAgent();
  const services = {
    chatSessions: withoutHost
      ? new withoutHost.MemoryChatSessionStore()
      : new ChatSessionFileStore(scopedFs, stores.projects),
    planTurnJournal: new PlanTurnJournal(scopedFs),
    codeAgent: new MockCodeAgent(),
    godotEditorAgent: null,
  };
  if (!stream) return { ...services, planningAgent: offline, unifiedCodeAgent: null };

  const session = SessionStore.getState;
  const unifiedCodeAgent = new UnifiedCodeAgent({
    api: new UnifiedAgentApi(api),
    stream: new UnifiedAgentEventStream(),
    journal: new AgentTaskJournal(scopedFs, stores.projects),
    session,
  });
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch !== previous.sessionEpoch) unifiedCodeAgent.leaveAccount();
  });
  const planningAgent = new PlanningAgentClient({
    ...stores,
    api,
    stream,
    session,
    scopedFs,
    offline,
    onProjectsChanged: ProjectDataRevisionStore.getState().bump,
  });
  return { ...services, planningAgent, unifiedCodeAgent };
}
