// The conversations of a project, as the service's history of it tells them.
import type { ApiClient } from '../../../core/api/apiClient';
import { pluginTypeForServerKey } from '../../../core/plugins/pluginServerKeys';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import { projectHistories } from '../../../plugins/history/projectHistories';
import type { ServerMessage } from '../../../plugins/history/serverHistory';
import { type ProjectHistoryItem, readProjectHistoryPage } from '../../../projects/model/projectHistory';
import type { PlanConversation } from '../planningAgent';

const CATEGORY = 'GAME_DESIGN';
const PREVIEW_LENGTH = 200;

/** What the list needs of a message: conversations are long. */
interface PlanMessage extends ServerMessage {
  workspaceId: number;
  pluginType: string | undefined;
  name: string;
  preview: string;
}

/**
 * Gives an array of none or one, so that flatMap can drop an item while it converts a page.
 */
function toPlanMessage(item: ProjectHistoryItem): PlanMessage[] {
  const { id, status, createdAt, workChannelId, workChannelName, pluginKey, pluginTitle, content } = item;
  // Without a channel there is no conversation to count the message towards.
  if (workChannelId == null) return [];
  // An empty channel name counts as missing too, and the plugin's title takes its place.
  const name = workChannelName || pluginTitle;
  // Only a text that isn't a string gives way to the name. An empty text stays an empty preview.
  const preview = typeof content.text === 'string' ? content.text.slice(0, PREVIEW_LENGTH) : name;
  const pluginType = pluginKey ? pluginTypeForServerKey(pluginKey) : undefined;
  return [{ id, status, createdAt, workspaceId: workChannelId, pluginType, name, preview }];
}

export class PlanConversations {
  private readonly histories;

  constructor(api: ApiClient) {
    // Kept for the life of the instance, so that later listings can build on what earlier ones
    // have read.
    this.histories = projectHistories(api, async (...wanted) => {
      const { items, ...page } = await readProjectHistoryPage(api, ...wanted);
      // The paging fields pass through untouched; only the items are replaced, by the shortened
      // messages. A page can therefore hold fewer messages than the service listed.
      return { ...page, messages: items.flatMap(toPlanMessage) };
    });
  }

  /** Those of a plugin, the one with the newest message first. */
  async list(remoteProjectId: number, wantedType: string, reading?: HistoryReading): Promise<PlanConversation[]> {
    const conversations = new Map<number, PlanConversation>();
    // Everything below relies on these messages coming newest first.
    const messages = await this.histories.at({ remoteProjectId, category: CATEGORY }).read(reading);
    for (const { workspaceId, pluginType, name, preview, createdAt: updatedAt } of messages) {
      // The history covers every plugin of the category, so the type is checked message by
      // message.
      if (pluginType !== wantedType) continue;
      const known = conversations.get(workspaceId);
      // The first message met is the newest, and it settles name, preview and time; older ones
      // only add to the count. Messages 5, 3 and 2 of channel 8 give a count of 3 with the preview
      // of 5.
      if (known) known.messageCount += 1;
      else conversations.set(workspaceId, { workspaceId, name, updatedAt, messageCount: 1, preview });
    }
    // A Map keeps the order of insertion, so the conversations stand in the order of their newest
    // messages.
    return [...conversations.values()];
  }
}
