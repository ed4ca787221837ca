// What an operation on a model leaves: a model with a message of its own, or a part of the message that it began from.
import { z } from 'zod';
import { newestTime } from '../../core/api/serviceClock';
import { fileNameFromUrl } from '../../projects/model/files/fileNames';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { normalizedFormat, resolveResultUrlForFormat } from './resultUrl';
import type { ThreeDHistoryContent } from './threeDRecords';

/** What is made of an older model: an animation, a file in another format, or such a file of an animation. */
export const ModelPart = z.object({
  /** The message of the model. The service writes into it, or into a new one. */
  of: z.number(),
  animation: z.string().optional(),
  format: z.string().optional(),
  /** What the file is to be called, without its ending. */
  name: z.string().optional(),
  /** The newest message before the request was sent. */
  after: z.number().optional(),
});
export type ModelPart = z.infer<typeof ModelPart>;

/** An animation in the form of a model. */
export function animationAsModel(content: ThreeDHistoryContent, animationId: string): ThreeDHistoryContent | null {
  const animation = content.animations[animationId];
  if (!animation) return null;
  const result = animation.result || animation.preview || '';
  const result_format = animation.result_format || 'glb';
  return { ...content, result, result_format, converted_results: animation.converted_results ?? {} };
}

export interface PartState {
  status: string;
  url: string | null;
  error?: ThreeDHistoryContent['error'];
}

/** How far the service is with a part; null when it knows nothing of it. */
export function stateOfPart(content: ThreeDHistoryContent, { animation, format }: ModelPart): PartState | null {
  const source = animation === undefined ? content : animationAsModel(content, animation);
  if (!source) return null;
  if (format === undefined) {
    const status = animation === undefined ? undefined : content.animations[animation]?.status;
    return status ? { status, url: source.result || null } : null;
  }
  const url = resolveResultUrlForFormat(source, format);
  if (url) return { status: 'completed', url };
  const status = conversionStatus(source, format);
  return status ? { status, url: null } : null;
}

/** What the message of a model tells once the list has a part that was just made. */
export function withPart(content: ThreeDHistoryContent, part: ModelPart, url: string): ThreeDHistoryContent {
  if (stateOfPart(content, part)?.url) return content;
  const { animation, format } = part;
  const withFile = (files: ThreeDHistoryContent['converted_results'] = {}) =>
    format === undefined ? files : { ...files, [format]: url };
  if (animation === undefined) return { ...content, converted_results: withFile(content.converted_results) };
  const known = content.animations[animation];
  const made = {
    ...known,
    status: 'completed' as const,
    result: format === undefined ? url : known?.result,
    converted_results: withFile(known?.converted_results),
  };
  return { ...content, animations: { ...content.animations, [animation]: made } };
}

/** Modes of messages that hold a model, and not a part of an older one. */
const MODELS = ['image', 'texture', 'remesh', 'auto_rig'];

/** Whether a message that came after the request tells of the part. Some services write it into one of its own. */
export function tellsOfPart(
  { mode, source_message_id, result_format }: ThreeDHistoryContent,
  part: ModelPart,
): boolean {
  if (part.format === undefined || MODELS.includes(mode)) return false;
  const hasFormat = normalizedFormat(result_format) === normalizedFormat(part.format);
  return source_message_id === undefined ? hasFormat : source_message_id === part.of && (hasFormat || !result_format);
}

/** Of the model's file in another format, unless that is there. */
export function conversionStatus({ converted_results }: ThreeDHistoryContent, format: string): string | undefined {
  const conversions = Object.values(converted_results).filter((converted) => typeof converted !== 'string');
  return conversions.find(({ requested_format }) => requested_format === format)?.status;
}

const ENTRY_ID = 'msg_3d_';

/** The entry of a history that stands for one of the server's messages. */
export const modelEntryId = (messageId: number): string => ENTRY_ID + messageId;

/** The server's message that an entry stands for. */
export function parseThreeDMessageId(entryId: string): number | null {
  const digits = entryId.startsWith(ENTRY_ID) && entryId.slice(ENTRY_ID.length);
  return digits && /^\d+$/.test(digits) ? Number(digits) : null;
}

export const withExtension = (name: string, format: string) =>
  /\.[a-z0-9]+$/i.test(name) || !format ? name : `${name}.${format}`;

export const modelOutput = (messageId: number, name: string, url: string, idSuffix = ''): MediaHistoryOutput => ({
  id: `out_3d_${messageId}${idSuffix}`,
  name,
  kind: 'model',
  seed: String(messageId),
  aspect: '1:1',
  url,
});

/** What the history keeps of the order. */
export const ModelNote = z.object({ prompt: z.string(), referenceCount: z.number(), creditCost: z.number() });
export type ModelNote = z.infer<typeof ModelNote>;

/** A new model in the history of its project. */
export function modelEntry(
  messageId: number,
  url: string,
  content: ThreeDHistoryContent | undefined,
  { creditCost, ...inputs }: ModelNote,
): MediaHistoryEntry {
  const { result_format = '', thumbnailUrl, preview } = content ?? {};
  const name = withExtension(fileNameFromUrl(url, `model_${messageId}`), result_format);
  const picture = thumbnailUrl || preview;
  return {
    id: modelEntryId(messageId),
    origin: 'server',
    createdAt: newestTime(),
    creditCost,
    inputs: { ...inputs, dropdowns: {}, curation: {} },
    outputs: [{ ...modelOutput(messageId, name, url), ...(picture && { thumbnailUrl: picture }) }],
  };
}
