// What the code agent is sent, and what it may ask for.
import { z } from 'zod';

const text = z.string();
/**
 * For ids and paths that must be there: an empty string is refused, while `text` lets it through.
 */
const someText = z.string().min(1);
/**
 * Lines count from 1, so 0 is refused.
 */
const line = z.int().positive();

const count = z.int().min(0);
/**
 * Strict objects refuse keys they don't know, here and in the nested ones, so a sender can add a
 * field only after it is added here. The two literals pin one generator and one format version; a
 * graph marked version 3 fails as a whole. `truncated` is asked for twice, for the index and for
 * the graph inside.
 */
const CodeGraph = z.strictObject({
  graphVersion: count,
  /** There are more files than it tells of. */
  truncated: z.boolean(),
  file_index: z.array(text),
  graph: z.strictObject({
    meta: z.strictObject({
      generator: z.literal('quorvel-desktop-unified'),
      version: z.literal(2),
      truncated: z.boolean(),
      languages: z.array(text),
      analyzed_file_count: count,
    }),
    node_count: count,
    nodes: z.array(
      z.strictObject({
        id: text,
        path: text,
        kind: z.literal('file'),
        language: text.nullable(),
        symbols: z.array(z.strictObject({ name: text, kind: text, line: line.optional() })),
      }),
    ),
    links: z.array(z.strictObject({ from: text, to: text, type: text })),
    external_dependencies: z.array(z.strictObject({ name: text, kind: text })),
  }),
});
/**
 * Shares its name with the schema, which TypeScript allows as types and values live apart. Only
 * the type is exported, so other modules cannot check a graph with it by themselves.
 */
export type CodeGraph = z.infer<typeof CodeGraph>;

/**
 * Only finished exchanges that ended in an answer fit; one still running, or with another result,
 * makes the whole request fail.
 */
const Block = z.strictObject({
  blockId: text,
  status: z.literal('completed'),
  user: z.strictObject({ messageId: text, text }),
  assistant: z.strictObject({ messageId: text, resultType: z.literal('answer'), text, summary: text }),
});
export type Block = z.infer<typeof Block>;

/**
 * `type` picks the one shape to check, so a code reference without `endLine` is reported against
 * that shape and not against all four.
 */
const ContentItem = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('text'), text }),
  z.strictObject({
    type: z.literal('code_reference'),
    path: someText,
    startLine: line,
    endLine: line,
    content: text,
  }),
  z.strictObject({ type: z.literal('attachment'), attachmentId: someText, label: someText }),
  z.strictObject({
    type: z.literal('external_url'),
    url: z.url(),
    resourceType: z.enum(['file', 'image']),
    label: text.optional(),
  }),
]);

/**
 * The manifest tells which revisions and blocks the context covers, and the context carries the
 * content itself. `pick` takes the two graph fields from the full schema, so their rules cannot
 * drift apart. It stays strict: a `file_index` in the manifest is refused, and so is any key in
 * the context's `userProfile`. The user's input needs at least one item.
 */
export const Start = z.strictObject({
  action: z.literal('start'),
  requestId: someText,
  localProjectId: someText,
  sessionId: someText,
  model: text,
  usageGroupId: someText.optional(),
  reasoningEffort: text,
  mode: z.enum(['agent', 'ask']),
  contextManifest: z.strictObject({
    userProfile: z.strictObject({ revision: count }),
    codeGraph: CodeGraph.pick({ graphVersion: true, truncated: true }),
    summary: z.strictObject({ revision: count, coveredThroughBlockId: text.optional() }),
    recentMessages: z.strictObject({ firstBlockId: text.optional(), lastBlockId: text.optional() }),
  }),
  context: z.strictObject({
    userProfile: z.strictObject({}),
    codeGraph: CodeGraph,
    recentMessages: z.array(Block),
    summary: z.record(z.string(), z.unknown()),
  }),
  userInput: z.strictObject({ messageId: someText, content: z.array(ContentItem).min(1) }),
});
export type Start = z.infer<typeof Start>;

/**
 * A file comes as a reference to an attachment with its size, an excerpt with its text and lines.
 * Code that reads a match has to look at `type` first.
 */
const Match = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('file'), path: text, sizeBytes: z.number(), attachmentId: text }),
  z.strictObject({ type: z.literal('excerpt'), path: text, startLine: line, endLine: line, content: text }),
]);
/**
 * `totalMatches` is not compared with the length of `matches`, so neither can stand in for the
 * other.
 */
const CodeResult = z.strictObject({ queryId: text, matches: z.array(Match), totalMatches: z.int() });
/** A part of an earlier conversation. */
const Passage = z.strictObject({
  blockId: text,
  user: z.strictObject({ messageId: text, text }),
  assistant: z.strictObject({ messageId: text, text }),
});
export type Passage = z.infer<typeof Passage>;
/**
 * `blocks` is required even with `not_found`, so an empty result must still send an empty list.
 */
const HistoryResult = z.strictObject({
  queryId: text,
  status: z.enum(['ok', 'not_found']),
  blocks: z.array(Passage),
  totalMatches: count,
  truncated: z.boolean(),
});
/**
 * All but the question's id is optional, and an answer with only `questionId` passes. Who reads it
 * must be ready for no choice and no text.
 */
const CurationAnswer = z.strictObject({
  questionId: text,
  selectedOptionId: text.optional(),
  customInputId: text.optional(),
  text: text.optional(),
});

/** What answers each kind of question. */
export interface Given {
  /**
   * The keys of this interface are the `type` values in the input of `Continue`; a new kind of
   * question needs both.
   */
  code_data: z.infer<typeof CodeResult>[];
  history_data: z.infer<typeof HistoryResult>[];
  curation_answers: z.infer<typeof CurationAnswer>[];
}

/**
 * The list is called `results` for data and `answers` for curation, so it can be reached only once
 * `type` is known. All three ids must be non-empty.
 */
export const Continue = z.strictObject({
  action: z.literal('continue'),
  requestId: someText,
  taskId: someText,
  interactionId: someText,
  input: z.discriminatedUnion('type', [
    z.strictObject({ type: z.literal('code_data'), results: z.array(CodeResult) }),
    z.strictObject({ type: z.literal('history_data'), results: z.array(HistoryResult) }),
    z.strictObject({ type: z.literal('curation_answers'), answers: z.array(CurationAnswer) }),
  ]),
});
export type Continue = z.infer<typeof Continue>;

/**
 * Takes 1 to 10 blocks at a time: an empty list or an eleventh block is refused. Longer
 * conversations have to come in several requests.
 */
export const Summary = z.strictObject({
  requestId: someText,
  localProjectId: someText,
  sessionId: someText,
  baseSummary: z.strictObject({
    revision: z.int().min(0),
    coveredThroughBlockId: text.optional(),
    snapshot: z.record(z.string(), z.unknown()),
  }),
  legacyBlocks: z.array(Block).min(1).max(10),
});
export type Summary = z.infer<typeof Summary>;
