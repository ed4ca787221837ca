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
import { codeFilePath, pathBaseName, SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { isFileDirty } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import type { GivenTexts } from '../patches/givenTexts';
import { decodeSource } from '../services/readSourceFile';
import { binaryTypeOf } from './sourceFileTypes';

const QUERIES_AT_ONCE = 3;
const FILES_AT_ONCE = 64;

interface Folder {
  rootPath: string;
  fs: Pick<ExplorerFileSystem, 'statFiles' | 'readFiles' | 'readBytes'>;
  texts: Pick<OpenTexts, 'find'>;
  given: Pick<GivenTexts, 'add'>;
}

interface SourceFile {
  path: string;
  label: string;
  content: string;
  /** The file itself, where it isn't a text, or not one in UTF-8: `content` has only what could be read of it. */
  sourceFile?: File;
}

export class AgentSources {
  constructor(private readonly folder: Folder) {}

  async resolveReference(reference: CodeReference): Promise<CodeReferenceItem | null> {
    const file = (await this.readAll([reference.path])).get(reference.path);
    if (!file) return null;
    const { path, label, content, sourceFile } = file;
    if (!sourceFile || reference.startLine !== undefined) {
      const item = codeReferenceFromSelection({ ...reference, path }, content, label);
      return item && isReadable(file, item.content) ? item : null;
    }
    return { type: 'code_reference', path, startLine: 1, endLine: 1, content: '', label, sourceFile };
  }

  /** Fails only when a file can't be read or delivered: the agent would take it for missing. */
  async resolveQueries(queries: readonly CodeQuery[], deliver?: DeliverCodeFile): Promise<CodeQueryResult[]> {
    const files = await this.readAll([...new Set(queries.map(({ path }) => path))]);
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

  /** The files that exist, by their paths as they were given. */
  private async readAll(paths: readonly string[]): Promise<Map<string, SourceFile>> {
    const files = new Map<string, SourceFile>();
    for (let next = 0; next < paths.length; next += FILES_AT_ONCE) {
      const group = paths.slice(next, next + FILES_AT_ONCE);
      const found = await this.readGroup(group.map(normalizeReferencePath));
      for (const [place, path] of group.entries()) if (found[place]) files.set(path, found[place]);
    }
    for (const { path, content, sourceFile } of files.values()) if (!sourceFile) this.folder.given.add(path, content);
    return files;
  }

  private async readGroup(paths: readonly string[]): Promise<(SourceFile | null)[]> {
    const { fs, rootPath, texts } = this.folder;
    const shown = paths.map((path) => (isWithheld(path) ? '' : path));
    const [stats, contents] = await Promise.all([fs.statFiles(shown), fs.readFiles(shown)]);
    return Promise.all(
      shown.map(async (path, place) => {
        const id = codeFilePath(rootPath, path);
        const label = pathBaseName(path);
        const open = path ? texts.find(id) : undefined;
        if (open && isFileDirty(open)) return { path, label, content: open.content };
        if (!path || !stats[place]?.isFile) return null;
        const bytes = contents[place];
        const binaryType = binaryTypeOf(label);
        const asItIs = (bytes: Uint8Array<ArrayBuffer>, type: string) => new File([bytes], label, { type });
        if (binaryType) return bytes ? { path, label, content: '', sourceFile: asItIs(bytes, binaryType) } : null;
        // `readFiles` gives no reason for a failure; `readBytes` rejects with it.
        const source = bytes ?? (await fs.readBytes(id));
        const { text, readonlyReason } = decodeSource(source);
        return { path, label, content: text, ...(readonlyReason && { sourceFile: asItIs(source, 'text/plain') }) };
      }),
    );
  }
}

/** Nobody gets to see what the workbench doesn't show, nor anything outside the folder. */
function isWithheld(path: string): boolean {
  const segments = path.split('/');
  const isOutside = path === '' || segments.some((segment) => segment === '' || segment === '..');
  return isOutside || segments.some((name) => SKIPPED_PROJECT_DIRS.has(name)) || SKIPPED_ROOT_FILES.has(path);
}

/** A picture has no lines, and a text in another encoding only those that are the same in UTF-8. */
const isReadable = ({ content, sourceFile }: SourceFile, lines: string) =>
  !sourceFile || (content !== '' && !/[\0\ufffd]/.test(lines));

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
  if (asksForNothing) return nothing;
  const matches = findCodeSnippets(file.content, query)
    .filter(({ content }) => isReadable(file, content))
    .map((snippet) => ({ type: 'excerpt' as const, path: file.path, ...snippet }));
  return { queryId, matches, totalMatches: matches.length };
}
