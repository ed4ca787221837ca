// The history of a work channel and of a whole project, a page at a time.
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { positiveId, readBody, refuse, type ServiceEnv, signedIn } from './http';
import { inLanguage, languageOf } from './language';
import { isListed } from './lateLists';
import { type Manner, optional } from './manner';
import { pluginOfKey } from './pluginCatalog';
import { findWorkChannel, projectOf } from './projects';
import type { ChannelMessage, WorkChannel } from './records';
import type { ServiceState } from './state';
import { channelsWithin } from './workChannels';

const ITEMS_A_PAGE = 20;
const MOST_ITEMS_A_PAGE = 100;

/** Added to a message's id where the entries of a history have ids of their own. */
const ENTRY_ID = 10_000_000_000;
const entryIdOf = (id: number, { channelHistoryIds }: Manner) =>
  channelHistoryIds === 'of the entry' ? ENTRY_ID + id : id;

/** The plugins that nobody offers any more all drew pictures. */
const categoryOf = (channel: WorkChannel | undefined) =>
  pluginOfKey(channel?.plugin?.pluginKey ?? '')?.category ?? 'IMAGE_GENERATION';

/**
 * A cursor is the place of the last message that was handed out, counted from 1 in the whole list of the account, so
 * that new messages don't move the pages of somebody who reads from the newest on.
 */
function pageOf(c: Context<ServiceEnv>, { runningWork }: Manner, isWanted: (message: ChannelMessage) => boolean) {
  const matches = (message: ChannelMessage) =>
    (runningWork === 'listed' || message.status !== 'pending') && isListed(message) && isWanted(message);
  const { limit = ITEMS_A_PAGE, cursor, sort_order: order = 'desc' } = c.req.query();
  const most = Number(limit);
  if (!Number.isInteger(most) || most < 1 || most > MOST_ITEMS_A_PAGE) {
    refuse(400, `limit must be a number from 1 to ${MOST_ITEMS_A_PAGE}.`);
  }
  if (order !== 'asc' && order !== 'desc') refuse(400, 'sort_order must be asc or desc.');
  const all = c.var.account.messages;
  const after = cursor === undefined ? undefined : positiveId(cursor);
  const step = order === 'desc' ? -1 : 1;
  const first = order === 'desc' ? Math.min((after ?? Number.POSITIVE_INFINITY) - 1, all.length) : (after ?? 0) + 1;
  const page: { message: ChannelMessage; place: number }[] = [];
  // No further than to the first of the next page: readers of long histories ask hundreds of times.
  for (let place = first; place >= 1 && place <= all.length && page.length <= most; place += step) {
    const message = all[place - 1];
    if (message && matches(message)) page.push({ message, place });
  }
  const hasNext = page.length > most;
  if (hasNext) page.pop();
  return { messages: page.map(({ message }) => message), hasNext, nextCursor: hasNext ? page.at(-1)!.place : null };
}

export function channelHistoryApi(state: ServiceState): Hono<ServiceEnv> {
  const { manner } = state;
  const api = new Hono<ServiceEnv>();

  api.get('/ai-workspace/work-channels/:id/history', signedIn(state), (c) => {
    const id = positiveId(c.req.param('id'));
    const { messages, projects } = c.var.account;
    const channel = findWorkChannel(projects, id)?.channel;
    if (!channel && !state.isFromEarlierRun(id) && !messages.some(({ workChannelId }) => workChannelId === id)) {
      refuse(404, 'There is no such work channel.');
    }
    const category = c.req.query('category');
    const page = pageOf(
      c,
      manner,
      ({ workChannelId }) => workChannelId === id && (!category || category === categoryOf(channel)),
    );
    return c.json({
      items: page.messages.map(({ workChannelId: _, turnId, ...message }) => ({
        ...message,
        id: entryIdOf(message.id, manner),
        work_channel_message_id: turnId ?? message.id,
      })),
      nextCursor: page.nextCursor,
      hasNext: optional(manner, page.hasNext),
    });
  });

  api.get('/ai-workspace/projects/:id/history', signedIn(state), (c) => {
    const { project } = projectOf(state, c.var.account.projects, positiveId(c.req.param('id')));
    const channels = new Map(channelsWithin(project).map((channel) => [channel.id, channel]));
    const category = c.req.query('category');
    const language = languageOf(c);
    const page = pageOf(c, manner, ({ workChannelId }) => {
      const channel = channels.get(workChannelId);
      return channel !== undefined && (!category || category === categoryOf(channel));
    });
    return c.json({
      items: page.messages.map(({ content, turnId: _, ...message }) => {
        const channel = channels.get(message.workChannelId);
        const pluginKey = channel?.plugin?.pluginKey;
        const title = pluginOfKey(pluginKey ?? '')?.title;
        return {
          ...message,
          id: manner.projectHistoryIds === 'texts' ? String(message.id) : message.id,
          categoryCode: categoryOf(channel),
          pluginKey,
          pluginTitle: optional(manner, title ? inLanguage(title, language) : ''),
          workChannelName: channel?.name,
          content: typeof content === 'string' ? { text: content } : content,
        };
      }),
      nextCursor: page.nextCursor === null ? null : String(page.nextCursor),
      hasNext: page.hasNext,
    });
  });

  api.delete('/ai-workspace/plugins/history', signedIn(state), async (c) => {
    const { messageIds } = await readBody(c, z.strictObject({ messageIds: z.array(z.int()).min(1) }));
    const { account } = c.var;
    const isMeant = (id: number) => messageIds.includes(id) || messageIds.includes(ENTRY_ID + id);
    account.messages = account.messages.filter(({ id }) => !isMeant(id));
    return c.json({});
  });

  return api;
}
