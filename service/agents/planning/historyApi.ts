// The history of projects and work channels: what was said in planning conversations, a page at a time. Everything else
// stands in the history of generations.
import { type Context, Hono } from 'hono';
import { positiveId, type ServiceEnv, signedIn } from '../../http';
import { languageOf } from '../../language';
import { pluginCatalog } from '../../pluginCatalog';
import { findWorkChannel, projectOf } from '../../projects';
import type { ProjectNode } from '../../records';
import type { ServiceState } from '../../state';
import type { Agents } from '../agents';
import type { PlanMessage } from './conversation';
import { PLAN_AGENT } from './planTurns';

const MESSAGES_A_PAGE = 20;
const plugin = pluginCatalog.find(({ pluginKey }) => pluginKey === PLAN_AGENT)!;

/** The cursor is the id of the last message that was handed out. */
function pageOf(c: Context, messages: PlanMessage[]) {
  const { limit, cursor, sort_order: order = 'desc' } = c.req.query();
  const sorted = order === 'asc' ? messages : messages.toReversed();
  const after = cursor === undefined ? null : positiveId(cursor);
  const rest = sorted.filter(({ id }) => after === null || (order === 'asc' ? id > after : id < after));
  const items = rest.slice(0, Number(limit) || MESSAGES_A_PAGE);
  const hasNext = items.length > 0 && rest.length > items.length;
  return { items, hasNext, nextCursor: hasNext ? items.at(-1)!.id : null };
}

const channelsOf = ({ workChannels, projects }: ProjectNode): number[] => [
  ...(workChannels ?? []).map(({ id }) => id),
  ...(projects ?? []).flatMap(channelsOf),
];

export function historyApi(state: ServiceState, agents: Agents): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();

  api.get('/ai-workspace/work-channels/:id/history', signedIn(state), async (c, next) => {
    const { conversations } = agents.of(c.var.account);
    const id = positiveId(c.req.param('id'));
    if (!conversations.has(id)) return next();
    const page = pageOf(c, conversations.messages(id));
    const items = page.items.map(({ workChannelId: _, turnId, ...message }) => ({
      ...message,
      work_channel_message_id: turnId,
    }));
    return c.json({ ...page, items });
  });

  api.get('/ai-workspace/projects/:id/history', signedIn(state), async (c, next) => {
    if ((c.req.query('category') ?? plugin.category) !== plugin.category) return next();
    const { account } = c.var;
    const { project } = projectOf(state, account.projects, positiveId(c.req.param('id')));
    const channels = channelsOf(project);
    const messages = agents.of(account).conversations.messages();
    const page = pageOf(
      c,
      messages.filter(({ workChannelId }) => channels.includes(workChannelId)),
    );
    const items = page.items.map(({ turnId: _, ...message }) => ({
      ...message,
      categoryCode: plugin.category,
      pluginKey: PLAN_AGENT,
      pluginTitle: plugin.title[languageOf(c)],
      workChannelName: findWorkChannel(account.projects, message.workChannelId)?.channel.name,
    }));
    return c.json({ ...page, items, nextCursor: page.nextCursor === null ? null : String(page.nextCursor) });
  });

  return api;
}
