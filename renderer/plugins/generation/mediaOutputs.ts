import { newestTime } from '../../core/api/serviceClock';
import { serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import { extensionFromUrl, fileNameFromUrl, resultFileName } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { mediaInputConfigs } from '../inputs/mediaInputConfigs';
import { isResult, messageIdOf } from './channelHistory';
import { historyInputs } from './historyInspector';
import { MediaResult, type WorkChannelHistoryMessage } from './serviceReplies';

interface ResultNote {
  pluginType: string;
  messageId: string;
  seed?: string;
  aspect: string;
  /** Gets the address, and nothing for a program. */
  nameOf(form: 'still' | 'animated', url?: string): string;
}

function outputsOf(content: unknown, { pluginType, messageId, nameOf, ...note }: ResultNote): MediaHistoryOutput[] {
  const { result, apng } = MediaResult.parse(content);
  if (!result) return [];
  const kind = rowOfPlugin(mediaInputConfigs, pluginType)?.outputKind ?? 'image';
  const id = `out_${messageId}`;
  const fields = { seed: messageId, ...note, kind };
  if (kind === 'sound_code') return [{ ...fields, id, name: nameOf('still'), code: result }];
  const still = { ...fields, id, name: nameOf('still', result), url: result };
  if (!apng) return [still];
  return [still, { ...fields, id: `${id}_apng`, name: nameOf('animated', apng), animated: true, url: apng }];
}

/** What people have asked for, as far as it is known beside what the service tells. */
export interface OrderNote extends Partial<Pick<MediaHistoryEntry, 'inputs' | 'creditCost'>> {
  pluginType: string;
  predictionId?: string;
}

/** Of a message's result in the history. */
export const mediaEntryId = (messageId: string | number): string => `msg_${messageId}`;

/** The result of a request that has ended. Its outputs are called as the service calls their files. */
export function resultEntry(content: unknown, messageId: string, order: OrderNote): MediaHistoryEntry {
  const { pluginType, inputs = historyInputs(content), creditCost = 0, predictionId } = order;
  const outputs = outputsOf(content, {
    pluginType,
    messageId,
    ...(predictionId && { seed: predictionId }),
    aspect: inputs.dropdowns.ratio || '1:1',
    nameOf: (form, url) => {
      const fallback = form === 'animated' ? `result_${messageId}_apng` : `result_${messageId}`;
      return url === undefined ? `${fallback}.js` : fileNameFromUrl(url, fallback);
    },
  });
  return { origin: 'server', id: mediaEntryId(messageId), createdAt: newestTime(), inputs, outputs, creditCost };
}

/** A result that a channel holds, called as its files in the project are; null for any other message. */
export function historyEntryOf(pluginType: string, message: WorkChannelHistoryMessage): MediaHistoryEntry | null {
  const { createdAt, content } = message;
  const id = messageIdOf(message);
  if (id == null || !isResult(message)) return null;
  const prefix = serverKeyForPluginType(pluginType);
  const { apng } = MediaResult.parse(content);
  const outputs = outputsOf(content, {
    pluginType,
    messageId: String(id),
    aspect: '1:1',
    nameOf: (form, url) => {
      const index = apng ? (form === 'still' ? 0 : 1) : undefined;
      return url === undefined
        ? resultFileName(prefix, createdAt, '.js')
        : resultFileName(prefix, createdAt, extensionFromUrl(url), index);
    },
  });
  return { origin: 'server', id: mediaEntryId(id), createdAt, inputs: historyInputs(content), outputs, creditCost: 0 };
}
