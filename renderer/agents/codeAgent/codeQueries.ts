// What the code agent asks the application for, and how it is answered.

export interface CodeQuery {
  queryId: string;
  path: string;
  kind?: string;
  /** A text to look for; null when the agent names none. */
  query?: string | null;
  maxResults?: number;
  /** "file": the whole file, uploaded. */
  delivery?: 'file' | 'path' | 'excerpt';
  startLine?: number;
  endLine?: number;
}

type CodeMatch =
  | { type: 'file'; path: string; sizeBytes: number; attachmentId: string }
  | { type: 'excerpt'; path: string; startLine: number; endLine: number; content: string };

export interface CodeQueryResult {
  queryId: string;
  matches: CodeMatch[];
  totalMatches: number;
}

export interface HistoryQuery {
  queryId: string;
  query?: string;
}

export interface HistoryQueryResult {
  queryId: string;
  status: 'ok' | 'not_found';
  blocks: {
    blockId: string;
    user: { messageId: string; text: string };
    assistant: { messageId: string; text: string };
  }[];
  totalMatches: number;
  truncated: boolean;
}

/** Uploads a whole file that a query asks for. */
export type DeliverCodeFile = (
  file: File,
  query: Pick<CodeQuery, 'queryId' | 'path'>,
) => Promise<{ attachmentId: string }>;

/** What the code workbench lends the agent for a turn. Both answer every query, in order. */
export interface SourceResolver {
  /** `deliver` comes along when a query wants a whole file. */
  resolveCodeQueries(queries: readonly CodeQuery[], deliver?: DeliverCodeFile): Promise<CodeQueryResult[]>;
  resolveHistoryQueries(queries: readonly HistoryQuery[]): Promise<HistoryQueryResult[]>;
}

/** Whether a query can only be answered with the whole file. */
export function needsFileDelivery({ delivery, startLine, endLine }: CodeQuery): boolean {
  return delivery === 'file' || (delivery === undefined && startLine === undefined && endLine === undefined);
}

export function emptyCodeQueryResult(queryId: string): CodeQueryResult {
  return { queryId, matches: [], totalMatches: 0 };
}

export function notFoundHistoryResult(queryId: string): HistoryQueryResult {
  return { queryId, status: 'not_found', blocks: [], totalMatches: 0, truncated: false };
}
