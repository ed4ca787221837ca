import type { ThreeDHistoryContent } from './threeDRecords';

export const normalizedFormat = (format: string) => format.toLowerCase().replace(/^\./, '');

/** Where the model can be had in a file format; null when it has never been converted to it. */
export function resolveResultUrlForFormat(
  { result, result_format, converted_results }: ThreeDHistoryContent,
  format: string,
): string | null {
  const wanted = normalizedFormat(format);
  const mainFormat = normalizedFormat(result_format) || normalizedFormat(/\.([^./?]*)(\?.*)?$/.exec(result)?.[1] ?? '');
  if (result && mainFormat === wanted) return result;
  for (const [key, converted] of Object.entries(converted_results)) {
    const [keyFormat = ''] = key.split(':');
    if (typeof converted === 'string') {
      if (converted && normalizedFormat(keyFormat) === wanted) return converted;
      continue;
    }
    const convertedFormat = converted.result_format || converted.requested_format || keyFormat;
    if (normalizedFormat(convertedFormat) === wanted && converted.status === 'completed' && converted.result) {
      return converted.result;
    }
  }
  return null;
}
