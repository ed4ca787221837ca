// What the code agent is sent, and what it may ask for.
import { z } from 'zod';

const text = z.string();
const someText = z.string().min(1);
const line = z.int().positive();

const CodeGraph = z.object({
  graphVersion: z.int().min(0),
  /** There are more files than it tells of. */
  truncated: z.boolean(),
  file_index: z.array(text),
  graph: z.object({
    nodes: z.array(
      z.object({
        path: text,
        language: text.nullable(),
        symbols: z.array(z.object({ name: text, kind: text, line: z.int().optional() })),
      }),
    ),
    links: z.array(z.object({ from: text, to: text, type: text })),
  }),
});
export type CodeGraph = z.infer<typeof CodeGraph>;

const Block = z.object({
  blockId: text,
  user: z.object({ messageId: text, text }),
  assistant: z.object({ messageId: text, text, summary: text.optional() }),
});
export type Block = z.infer<typeof Block>;

const ContentItem = z.discriminatedUnion('type', [
  z.object({ type: z.literal('text'), text }),
  z.strictObject({
    type: z.literal('code_reference'),
    path: someText,
    startLine: line,
    endLine: line,
    content: text,
  }),
  z.object({ type: z.literal('attachment'), attachmentId: someText, label: someText }),
  z.object({
    type: z.literal('external_url'),
    url: z.url(),
    resourceType: z.enum(['file', 'image']),
    label: text.optional(),
  }),
]);

export const Start = z.object({
  action: z.literal('start'),
  requestId: someText,
  localProjectId: someText,
  sessionId: someText,
  model: text,
  usageGroupId: someText.optional(),
  reasoningEffort: text,
  mode: z.enum(['agent', 'ask']),
  contextManifest: z.record(z.string(), z.unknown()),
  context: z.object({
    codeGraph: CodeGraph,
    recentMessages: z.array(Block),
    summary: z.record(z.string(), z.unknown()),
  }),
  userInput: z.object({ messageId: someText, content: z.array(ContentItem).min(1) }),
});
export type Start = z.infer<typeof Start>;

const Match = z.discriminatedUnion('type', [
  z.object({ type: z.literal('file'), path: text, sizeBytes: z.number(), attachmentId: text }),
  z.object({ type: z.literal('excerpt'), path: text, startLine: line, endLine: line, content: text }),
]);
const CodeResult = z.object({ queryId: text, matches: z.array(Match), totalMatches: z.int() });
const HistoryResult = z.object({ queryId: text, status: z.enum(['ok', 'not_found']), blocks: z.array(Block) });
const CurationAnswer = z.object({
  questionId: text,
  selectedOptionId: text.optional(),
  customInputId: text.optional(),
  text: text.optional(),
});

/** What answers each kind of question. */
export interface Given {
  code_data: z.infer<typeof CodeResult>[];
  history_data: z.infer<typeof HistoryResult>[];
  curation_answers: z.infer<typeof CurationAnswer>[];
}

export const Continue = z.object({
  action: z.literal('continue'),
  requestId: someText,
  taskId: someText,
  interactionId: someText,
  input: z.discriminatedUnion('type', [
    z.object({ type: z.literal('code_data'), results: z.array(CodeResult) }),
    z.object({ type: z.literal('history_data'), results: z.array(HistoryResult) }),
    z.object({ type: z.literal('curation_answers'), answers: z.array(CurationAnswer) }),
  ]),
});
export type Continue = z.infer<typeof Continue>;

export const Summary = z.object({
  requestId: someText,
  localProjectId: someText,
  sessionId: someText,
  baseSummary: z.object({
    revision: z.int().min(0),
    coveredThroughBlockId: text.optional(),
    snapshot: z.record(z.string(), z.unknown()),
  }),
  legacyBlocks: z.array(Block).min(1).max(10),
});
export type Summary = z.infer<typeof Summary>;
