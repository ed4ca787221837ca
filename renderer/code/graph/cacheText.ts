import { z } from 'zod';
import { yieldRegularly } from '../../core/yieldRegularly';
import { CodeGraphFileEntry, type KnownFiles } from './sourceAnalysis';

// One JSON document with a line for each file: thousands of files are then written and read in steps.

const Head = z.object({
  schemaVersion: z.literal(1),
  rootPath: z.string(),
  entries: z.record(z.string(), z.unknown()),
});
const Entries = z.record(z.string(), CodeGraphFileEntry);

export async function writeCacheText({ rootPath, entries }: KnownFiles): Promise<string> {
  const yieldToPage = yieldRegularly();
  const lines: string[] = [];
  for (const [path, entry] of entries) {
    lines.push(`${JSON.stringify(path)}:${JSON.stringify(entry)}`);
    await yieldToPage();
  }
  return `{"schemaVersion":1,"rootPath":${JSON.stringify(rootPath)},"entries":{\n${lines.join(',\n')}\n}}`;
}

/** Also reads documents with other line breaks. Fails when anything in it is wrong. */
export async function readCacheText(text: string): Promise<KnownFiles> {
  const [first = '', ...lines] = text.split('\n');
  const hasOneForEach = first.endsWith('"entries":{');
  const head = Head.parse(JSON.parse(hasOneForEach ? `${first}}}` : text));
  const yieldToPage = yieldRegularly();
  const entries = new Map(Object.entries(Entries.parse(head.entries)));
  for (const line of hasOneForEach ? lines.slice(0, -1) : []) {
    for (const [path, entry] of Object.entries(Entries.parse(JSON.parse(`{${line.replace(/,$/, '')}}`)))) {
      entries.set(path, entry);
    }
    await yieldToPage();
  }
  return { rootPath: head.rootPath, entries };
}
