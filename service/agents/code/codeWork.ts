// What the parts of the code agent share: the request as they see it, what they can ask for, and what they answer.
import type { Language } from '../../language';
import { codeWords } from './codeWords';
import type { Block, CodeGraph, Passage } from './requests';
import { type LineEdit, linesOf, unifiedDiff } from './unifiedDiff';

export interface SourceText {
  path: string;
  text: string;
}

/** Some lines of a file that came with the request, counted from 1. */
interface Selection {
  path: string;
  startLine: number;
  endLine: number;
  content: string;
}

export interface CodeRequest {
  text: string;
  language: Language;
  graph: CodeGraph;
  selections: Selection[];
  /** Files of the project that came whole. */
  files: SourceText[];
  /** Oldest first. */
  recent: Block[];
}

export interface PatchChange {
  path: string;
  operation: 'create' | 'modify' | 'delete';
  unifiedDiff: string;
}

export interface CodeAnswer {
  text: string;
  summary: string;
  changes: PatchChange[];
}

/** Each question goes to the client and takes a while. */
export interface CodeTools {
  /** Those that there are, as they are now. */
  read(paths: string[]): Promise<SourceText[]>;
  /** The files that hold the text. */
  search(paths: string[], text: string): Promise<string[]>;
  recall(text: string): Promise<Passage[]>;
  /** The chosen option's place, or a text of the person's own. */
  choose(question: string, options: string[]): Promise<number | string>;
}

export const inCode = (names: string[], language: Language): string =>
  names
    .map((name) => `\`${name}\``)
    .join(', ')
    .replace(/, (?=[^,]*$)/, codeWords[language].and);

export const answerText = (text: string, changes: PatchChange[] = []): CodeAnswer => ({
  text,
  summary: text.split('\n')[0]!,
  changes,
});

export function modify({ path, text }: SourceText, edits: LineEdit[]): PatchChange {
  return { path, operation: 'modify', unifiedDiff: unifiedDiff(path, text, edits) };
}

/** One edit for each line that a function changes. */
export function editLines(text: string, change: (line: string, index: number) => string): LineEdit[] {
  return linesOf(text).flatMap((line, at) => {
    const changed = change(line, at);
    return changed === line ? [] : { at, remove: 1, insert: [changed] };
  });
}
