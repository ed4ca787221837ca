// Reads for agents what they ask of the code folder, with the unsaved texts of open tabs.
import {
  type CodeQuery,
  type CodeQueryResult,
  type DeliverCodeFile,
  emptyCodeQueryResult,
  needsFileDelivery,
} from '../../agents/codeAgent/codeQueries';
import { type CodeReference, normalizeReferencePath } from '../../agents/composer/codeReferences';
import { findCodeSnippets } from '../../agents/composer/codeSnippets';
import { type CodeReferenceItem, codeReferenceFromSelection } from '../../agents/composer/contentItems';
import type { OpenCodeFolder } from './openCodeFolder';
import { binaryTypeOf } from './sourceFileTypes';

const QUERIES_AT_ONCE = 3;

interface SourceFile {
  path: string;
  label: string;
  content: string;
  /** Of a file that isn't text. */
  sourceFile?: File;
}

export class AgentSources {
  constructor(private readonly folder: Pick<OpenCodeFolder, 'fs' | 'texts' | 'findFile'>) {}

  async resolveReference(reference: CodeReference): Promise<CodeReferenceItem | null> {
    const file = await this.find(reference.path);
    if (!file) return null;
    const { path, label, content, sourceFile } = file;
    if (!sourceFile) return codeReferenceFromSelection({ ...reference, path }, content, label);
    // A picture has no lines.
    if (reference.startLine !== undefined) return null;
    return { type: 'code_reference', path, startLine: 1, endLine: 1, content: '', label, sourceFile };
  }

  /** Fails only when a file can't be read or delivered: the agent would take it for missing. */
  async resolveQueries(queries: readonly CodeQuery[], deliver?: DeliverCodeFile): Promise<CodeQueryResult[]> {
    const paths = [...new Set(queries.map(({ path }) => path))];
    const files = new Map(await Promise.all(paths.map(async (path) => [path, await this.find(path)] as const)));
    const delivered = new Map<string, Promise<{ attachmentId: string }>>();
    const results: CodeQueryResult[] = [];
    for (let at = 0; at < queries.length; at += QUERIES_AT_ONCE) {
      const group = queries.slice(at, at + QUERIES_AT_ONCE);
      results.push(
        ...(await Promise.all(group.map((query) => answer(query, files.get(query.path), delivered, deliver)))),
      );
    }
    return results;
  }

  private async find(path: string): Promise<SourceFile | null> {
    const wanted = normalizeReferencePath(path);
    const file = await this.folder.findFile(wanted);
    if (!file) return null;
    const { id, name: label } = file;
    const type = binaryTypeOf(label);
    if (type) {
      const bytes = await this.folder.fs.readBytes(id).catch(() => null);
      return bytes && { path: wanted, label, content: '', sourceFile: new File([bytes], label, { type }) };
    }
    return { path: wanted, label, content: await this.folder.texts.read(file) };
  }
}

async function answer(
  query: CodeQuery,
  file: SourceFile | null | undefined,
  delivered: Map<string, Promise<{ attachmentId: string }>>,
  deliver?: DeliverCodeFile,
): Promise<CodeQueryResult> {
  const { queryId, delivery, startLine, endLine } = query;
  const nothing = emptyCodeQueryResult(queryId);
  if (!file) return nothing;
  if (needsFileDelivery(query)) {
    if (!deliver) return nothing;
    const { path, label, content, sourceFile } = file;
    const name = label || path.split('/').at(-1) || 'source.txt';
    const whole = new File([sourceFile ?? content], name, { type: sourceFile?.type || 'text/plain' });
    const key = [queryId, path, content].join('\0');
    const sent = delivered.get(key) ?? deliver(whole, { queryId, path: query.path });
    delivered.set(key, sent);
    const { attachmentId } = await sent;
    return { queryId, matches: [{ type: 'file', path, sizeBytes: whole.size, attachmentId }], totalMatches: 1 };
  }
  const hasLines = startLine !== undefined || endLine !== undefined;
  const asksForNothing = !hasLines && delivery !== undefined && !query.query?.trim();
  if (file.sourceFile || asksForNothing) return nothing;
  const matches = findCodeSnippets(file.content, query).map((snippet) => ({
    type: 'excerpt' as const,
    path: file.path,
    ...snippet,
  }));
  return { queryId, matches, totalMatches: matches.length };
}
