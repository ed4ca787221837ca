import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { serverKeyForPluginType } from '../../core/plugins/pluginServerKeys';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import { extensionFromUrl, fileNameFromUrl, resultFileName } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { MediaWorkspaceOutputKind } from '../inputs/mediaInputConfig';
import { isResult, messageIdOf, readContent } from './channelHistory';
import { historyInputs } from './historyInspector';
import { mediaEndpoints } from './mediaRequests';
import type { PluginRequestAccepted, WorkChannelHistoryMessage } from './serviceReplies';

/** The addresses of a result, or the program of a sound code. */
export interface MediaResult {
  result?: string | null;
  /** The animated form. */
  apng?: string | null;
}

interface OutputFields {
  messageId: string;
  kind: MediaWorkspaceOutputKind;
  seed: string;
  aspect: string;
}

/** `nameOf` gets the address, and nothing for a program. */
function buildOutputs(
  { result, apng }: MediaResult,
  { messageId, ...fields }: OutputFields,
  nameOf: (form: 'still' | 'animated', url?: string) => string,
): MediaHistoryOutput[] {
  if (!result) return [];
  const id = `out_${messageId}`;
  if (fields.kind === 'sound_code') return [{ ...fields, id, name: nameOf('still'), code: result }];
  const still = { ...fields, id, name: nameOf('still', result), url: result };
  if (!apng) return [still];
  return [still, { ...fields, id: `${id}_apng`, name: nameOf('animated', apng), animated: true, url: apng }];
}

interface EndedRequest {
  accepted: PluginRequestAccepted;
  outcome: PluginStreamEvent;
  outputKind: MediaWorkspaceOutputKind;
  aspect: string;
}

/** The outputs of a request that has just ended, called as the service calls their files. */
export function outputsOfRequest(media: MediaResult, request: EndedRequest): MediaHistoryOutput[] {
  const { predictionId } = request.accepted;
  const messageId = resultMessageId(request);
  const fields = { messageId, kind: request.outputKind, seed: predictionId ?? messageId, aspect: request.aspect };
  return buildOutputs(media, fields, (form, url) => {
    const fallback = form === 'animated' ? `result_${messageId}_apng` : `result_${messageId}`;
    return url === undefined ? `${fallback}.js` : fileNameFromUrl(url, fallback);
  });
}

export function resultMessageId({ accepted, outcome }: Pick<EndedRequest, 'accepted' | 'outcome'>): string {
  const messageId = outcome.work_channel_message_id ?? accepted.workChannelMessageId ?? accepted.predictionId;
  return String(messageId ?? `${accepted.workChannelId}_${Date.now()}`);
}

/** The results that a channel holds, each as an entry of the plugin's history. */
export function historyEntriesOf(
  pluginType: string,
  messages: readonly WorkChannelHistoryMessage[],
): MediaHistoryEntry[] {
  const entries = new Map<number, MediaHistoryEntry>();
  for (const message of messages) {
    const id = messageIdOf(message);
    const content = readContent(message);
    if (id == null || entries.has(id) || !isResult(message) || !content) continue;
    entries.set(id, {
      origin: 'server',
      id: `msg_${id}`,
      createdAt: message.createdAt,
      inputs: historyInputs(message.content),
      outputs: storedOutputs(pluginType, String(id), message.createdAt, content),
      creditCost: 0,
    });
  }
  return [...entries.values()];
}

/** Called as their files in the project are. */
function storedOutputs(
  pluginType: string,
  messageId: string,
  createdAt: string,
  media: MediaResult,
): MediaHistoryOutput[] {
  const prefix = serverKeyForPluginType(pluginType);
  const kind = rowOfPlugin(mediaEndpoints, pluginType)?.outputKind ?? 'image';
  const fields = { messageId, kind, seed: messageId, aspect: '1:1' };
  return buildOutputs(media, fields, (form, url) => {
    if (url === undefined) return resultFileName(prefix, createdAt, '.js');
    const index = media.apng ? (form === 'still' ? 0 : 1) : undefined;
    return resultFileName(prefix, createdAt, extensionFromUrl(url), index);
  });
}
