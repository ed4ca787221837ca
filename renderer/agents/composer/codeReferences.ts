import { z } from 'zod';
import { findTextTokens } from './textTokens';

/** A file of the project that the user points the agent to, or some of its lines. */
export interface CodeReference {
  /** Relative to the code folder, with "/". */
  path: string;
  /** Without lines the whole file is meant. */
  startLine?: number;
  endLine?: number;
  /** The text itself, where it is known already. */
  content?: string;
}

/** The clipboard type of a selection that was copied in the code editor; its value is a `CodeReferenceClipboard`. */
export const CODE_REFERENCE_MIME = 'application/x-quorvel-code-reference';

export function normalizeReferencePath(path: string): string {
  return path.replaceAll('\\', '/').replace(/^\.\//, '');
}

const CodeReferenceClipboard = z
  .object({
    version: z.literal(1),
    path: z.string().regex(/\S/).transform(normalizeReferencePath),
    startLine: z.int().min(1),
    endLine: z.int(),
    content: z.string().optional(),
  })
  .refine(({ startLine, endLine }) => endLine >= startLine);
export type CodeReferenceClipboard = z.infer<typeof CodeReferenceClipboard>;

export function parseCodeReferenceClipboard(text: string): CodeReferenceClipboard | null {
  try {
    return CodeReferenceClipboard.parse(JSON.parse(text));
  } catch {
    return null;
  }
}

/** The same for two references to the same lines, however their paths are written. */
export function codeReferenceKey({ path, startLine, endLine }: CodeReference): string {
  return [normalizeReferencePath(path), startLine ?? '', endLine ?? ''].join('\0');
}

export function dedupeCodeReferences(references: readonly CodeReference[]): CodeReference[] {
  const byKey = new Map<string, CodeReference>();
  for (const reference of references) {
    const key = codeReferenceKey(reference);
    if (!byKey.has(key)) byKey.set(key, { ...reference, path: normalizeReferencePath(reference.path) });
  }
  return [...byKey.values()];
}

export function codeReferenceLabel({
  path,
  startLine,
  endLine,
  fullFile = false,
}: CodeReference & { fullFile?: boolean }): string {
  const file = `@${normalizeReferencePath(path)}`;
  return fullFile || !startLine || !endLine ? file : `${file} · L${startLine}–L${endLine}`;
}

/** Reads "@src/hero.gd", "@src/hero.gd:7" and "@src/hero.gd:10-20". */
export function parseMentionToken(token: string): CodeReference | null {
  const text = token.trim().replace(/^@/, '');
  if (text === '') return null;
  const [, path, first, last = first] = /^(.+):(\d+)(?:-(\d+))?$/.exec(text) ?? [];
  if (path === undefined) return { path: text };
  const [startLine, endLine] = [Number(first), Number(last)];
  return startLine >= 1 && endLine >= startLine ? { path, startLine, endLine } : null;
}

interface MentionToken {
  start: number;
  end: number;
  raw: string;
  selection: CodeReference;
}

export function findMentionTokens(text: string): MentionToken[] {
  return findTextTokens(text, '@').flatMap((token) => {
    const selection = parseMentionToken(token.raw);
    return selection ? [{ ...token, selection }] : [];
  });
}

interface FileTreeNode<Node> {
  name: string;
  kind: string;
  children?: readonly Node[];
}

/** A file that the user can mention. */
interface ReferenceCandidate<Node> {
  path: string;
  label: string;
  node: Node;
}

/** Every file below the root, in the tree's own order. */
export function flattenFileTree<Node extends FileTreeNode<Node>>(root: Node, folder = ''): ReferenceCandidate<Node>[] {
  return (root.children ?? []).flatMap((node) => {
    const path = folder + node.name;
    return node.kind === 'file' ? [{ path, label: node.name, node }] : flattenFileTree(node, `${path}/`);
  });
}

/** What the code editor tells of its selection. */
interface EditorSelection {
  isEmpty: boolean;
  startLineNumber: number;
  endLineNumber: number;
  endColumn: number;
}

/** A selection that ends before the first character of a line doesn't reach into it. */
export function selectionToLineRange({
  isEmpty,
  startLineNumber: startLine,
  endLineNumber,
  endColumn,
}: EditorSelection): { startLine: number; endLine: number } | null {
  const isValid = [startLine, endLineNumber, endColumn].every(Number.isInteger) && startLine >= 1 && endColumn >= 1;
  if (isEmpty || !isValid || endLineNumber < startLine) return null;
  const endsBeforeLine = endColumn === 1 && endLineNumber > startLine;
  return { startLine, endLine: endsBeforeLine ? endLineNumber - 1 : endLineNumber };
}
