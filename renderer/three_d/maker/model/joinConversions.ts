import { groupBy } from '../../../plugins/history/groupBy';
import { parseThreeDMessageId } from '../../../plugins/threeD/modelFiles';
import { resolveResultUrlForFormat } from '../../../plugins/threeD/resultUrl';
import type { ThreeDHistoryContent, ThreeDHistoryItem } from '../../../plugins/threeD/threeDRecords';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { isRiggedContent, modelsOf, urlExtension } from './modelRules';

interface ConvertedFile {
  /** The message of the model. */
  source: number;
  format: string;
  url: string;
}

/**
 * Some servers tell of a model in another format with the model, others in a message of its own. Here it always belongs to
 * its model, as in the project's own history.
 */
export function joinConversions(
  items: readonly ThreeDHistoryItem[],
  local: readonly MediaHistoryEntry[],
): readonly ThreeDHistoryItem[] {
  const kept = local.flatMap(filesBesideModel);
  const sources = new Map(kept.map(({ url, source }) => [url, source]));
  const sourceOf = ({ id, content }: ThreeDHistoryItem): number | null => {
    const { mode, source_message_id, result } = content;
    const source = (/^convert/i.test(mode) ? source_message_id : undefined) ?? sources.get(result);
    return source === undefined || source === id ? null : source;
  };
  const models = items.filter((item) => sourceOf(item) === null);
  const rigged = new Set(models.filter(({ content }) => isRiggedContent(content)).map(({ id }) => id));
  const told = items.flatMap((item): ConvertedFile[] => {
    const { result: url, result_format: format } = item.content;
    const source = sourceOf(item);
    // A file of a rigged model may be one of its animations: the message doesn't say.
    return source !== null && url && format && !rigged.has(source) ? [{ source, url, format }] : [];
  });
  const files = groupBy([...kept, ...told], ({ source }) => String(source));
  return models.map((item) => {
    const content = withFiles(item.content, files.get(String(item.id)) ?? []);
    return content === item.content ? item : { ...item, content };
  });
}

function filesBesideModel(entry: MediaHistoryEntry): ConvertedFile[] {
  const source = parseThreeDMessageId(entry.id);
  const [, ...others] = modelsOf(entry);
  return source === null ? [] : others.map(({ name, url }) => ({ source, url, format: urlExtension(name) }));
}

function withFiles(content: ThreeDHistoryContent, files: readonly ConvertedFile[]): ThreeDHistoryContent {
  const missing = files.filter(({ format }) => resolveResultUrlForFormat(content, format) === null);
  if (missing.length === 0) return content;
  const converted = Object.fromEntries(missing.map(({ format, url }) => [format, url]));
  return { ...content, converted_results: { ...content.converted_results, ...converted } };
}
