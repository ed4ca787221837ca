// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { ApiClient, ResponseSchema } from '../../../core/api/apiClient';
import { historyBindingsStore } from '../../../plugins/historyBindingsStore';
import { PlanConversations } from './planConversations';

const message = (id: number, workChannelId: number, text: string, pluginKey = 'PLAN_AGENT') => ({
  id,
  workChannelId,
  pluginKey,
  content: { text },
  categoryCode: 'GAME_DESIGN',
  workChannelName: 'Talk',
  role: 'user',
  status: 'completed',
  createdAt: `2026-01-01T00:00:0${id}.000Z`,
});

// Runs two listings against one instance, because what is under test is the state kept between
// them: the second must count messages fetched by the first.
it('tells where each conversation stands, and asks for no more than what was said since', async () => {
  // Newest first, as the list relies on. Message 1 has another plugin key, so channel 9 must not
  // turn up in the results.
  let messages = [message(4, 7, 'Ships'), message(3, 8, 'Whales'), message(2, 8, 'Clouds'), message(1, 9, '', 'OTHER')];
  const get = vi.fn(async (path: string, schema: ResponseSchema<unknown>) => {
    const from = Number(/cursor=(\d+)/.exec(path)?.[1] ?? 0);
    // Serves two messages a page. Cursor 0 gives messages 4 and 3 with more to come; cursor 2
    // gives 2 and 1 and ends the history, hence two calls.
    return schema.parse({ items: messages.slice(from, from + 2), nextCursor: `${from + 2}`, hasNext: from < 2 });
  });
  const conversations = new PlanConversations({ get } as Partial<ApiClient> as ApiClient);
  const list = async () => {
    const found = await conversations.list(3, 'planning.game_planning');
    return found.map(({ workspaceId, messageCount, preview }) => [workspaceId, messageCount, preview]);
  };
  expect(await list()).toEqual([
    [7, 1, 'Ships'],
    [8, 2, 'Whales'],
  ]);
  expect(get).toHaveBeenCalledTimes(2);

  messages = [message(5, 8, 'Storms'), ...messages];
  // Marks channel 8 as changed, so that the next listing asks the service again.
  historyBindingsStore.getState().invalidate(8);
  expect(await list()).toEqual([
    [8, 3, 'Storms'],
    [7, 1, 'Ships'],
  ]);
  // Just one more call: its page holds messages 5 and 4, and 4 is already known, so reading stops
  // there.
  expect(get).toHaveBeenCalledTimes(3);
});
