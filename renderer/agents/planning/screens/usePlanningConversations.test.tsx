import { useQueryClient } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { queryKeys } from '../../../core/queryClient';
import { type AppServices, ServicesProvider } from '../../../core/services';
import type { ProjectPluginContext } from '../../../plugins/workspaces/projectPluginContext';
import { createWorkChannelRecord } from '../../../projects/model/workChannel';
import { MemoryChatSessionStore } from '../../../withoutHost/memoryChatSessionStore';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { PlanConversation } from '../planningAgent';
import { planningSessions } from '../state/planningScope';
import { usePlanningConversations } from './usePlanningConversations';

const pluginType = 'planning.game_planning';
const channel = { projectId: 'prj_1', pluginType, name: 'Planning', scopeKey: 'prj_1:p' } as ProjectPluginContext;
const workChannel = (id: string, remoteWorkspaceId?: number) => ({
  ...createWorkChannelRecord({
    projectId: 'prj_1',
    folderId: null,
    name: id,
    category: 'planning',
    pluginType,
    inputMode: 'prompt_only',
  }),
  id,
  ...(remoteWorkspaceId && { remoteWorkspaceId }),
  audit: { createdAt: '2026-01-01T00:00:00.000Z', updatedAt: '2026-01-03T00:00:00.000Z' },
});
const served = (workspaceId: number, day: number): PlanConversation => ({
  workspaceId,
  name: `Talk ${workspaceId}`,
  updatedAt: `2026-02-0${day}T00:00:00.000Z`,
  messageCount: 4,
  preview: 'Hello',
});

interface Situation {
  bound?: number;
  channels?: ReturnType<typeof workChannel>[];
  conversations?: PlanConversation[];
  /** What the project keeps of the chat that the plugin begins with. */
  said?: ChatMessage[];
  legacyAudit?: ProjectPluginContext['legacyAudit'];
}

function servicesIn({ bound, channels = [], conversations }: Situation, chatSessions = new MemoryChatSessionStore()) {
  return {
    chatSessions,
    projects: {
      getById: async () => ({ pluginBindings: bound ? { [pluginType]: { remoteWorkspaceId: bound } } : {} }),
    },
    workChannels: { listByProject: async () => channels },
    planningAgent: { ...(conversations && { listConversations: vi.fn(async () => conversations) }) },
  } as unknown as AppServices;
}

async function list({ said, legacyAudit, ...situation }: Situation) {
  const chatSessions = new MemoryChatSessionStore();
  if (said) {
    const session = { title: 'x', createdAt: '2026-01-01T00:00:00.000Z', messages: said };
    await chatSessions.save(channel, planningSessions(channel, session));
  }
  const services = servicesIn(situation, chatSessions);
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>{children}</ServicesProvider>
  );
  const { result } = renderHook(() => usePlanningConversations({ ...channel, legacyAudit }, false), { wrapper });
  await waitFor(() => expect(result.current.data).not.toBeNull());
  return result.current.data!;
}

const hello: ChatMessage = { id: 'u', role: 'user', kind: 'text', text: 'Hello' };
const choices: ChatMessage = { id: 'c', role: 'assistant', kind: 'choices', text: 'Which?', choices: [] };

it.each<[string, Situation, (string | null)[]]>([
  ['the first chat, even before anything is said', {}, [null]],
  ['no empty first chat beside others', { channels: [workChannel('wc_1')] }, ['wc_1']],
  [
    'the first chat beside others once it has begun',
    { channels: [workChannel('wc_1')], bound: 5, said: [hello] },
    [null, 'wc_1'],
  ],
  [
    'the first chat beside others, though the service has never answered there',
    { channels: [workChannel('wc_1')], said: [hello] },
    [null, 'wc_1'],
  ],
  [
    'what an earlier version kept of a work channel once',
    { channels: [workChannel('wc_1')], said: [hello], legacyAudit: workChannel('wc_1').audit },
    ['wc_1'],
  ],
  [
    'the service’s name for the first chat as that chat',
    { bound: 5, conversations: [served(5, 1)], said: [hello] },
    [null],
  ],
  [
    'each conversation once, the newest first',
    {
      channels: [workChannel('wc_1', 6), workChannel('wc_2')],
      conversations: [served(6, 1), served(7, 2)],
    },
    ['server-plan-7', 'wc_1', 'wc_2'],
  ],
])('lists %s', async (_, situation, ids) => {
  expect((await list(situation)).map(({ id }) => id)).toEqual(ids);
});

it('tells where each conversation stands', async () => {
  const [waiting] = await list({ said: [hello, choices] });
  expect(waiting).toMatchObject({ preview: 'Hello', messageCount: 2, status: 'awaiting_input' });
  const [unknown] = await list({});
  expect(unknown).toMatchObject({ preview: 'No conversation yet', updatedAt: '1970-01-01T00:00:00.000Z' });
});

it('hears of new messages only while somebody sees the list, and of everything when it is opened', async () => {
  const services = servicesIn({ conversations: [served(5, 1)] });
  const { listConversations } = services.planningAgent;
  const { result, rerender } = renderHook(
    ({ isShown }) => ({ ...usePlanningConversations(channel, isShown), queries: useQueryClient() }),
    {
      initialProps: { isShown: false },
      wrapper: ({ children }) => <ServicesProvider services={services}>{children}</ServicesProvider>,
    },
  );
  const hear = () => act(() => result.current.queries.invalidateQueries({ queryKey: queryKeys.plan.all }));
  await waitFor(() => expect(result.current.data).toHaveLength(1));
  await hear();
  expect(listConversations).toHaveBeenCalledOnce();
  const opened = performance.now();
  rerender({ isShown: true });
  await waitFor(() => expect(listConversations).toHaveBeenCalledTimes(2));
  const [, wanted] = vi.mocked(listConversations!).mock.lastCall!;
  expect(wanted?.since).toBeGreaterThanOrEqual(opened);
  await hear();
  expect(listConversations).toHaveBeenCalledTimes(3);
});
