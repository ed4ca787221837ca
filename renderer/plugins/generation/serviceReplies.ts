// What the generation service sends: its answers to requests, what its progress events carry, and the history of a work
// channel. Everything is checked when it arrives; unknown fields pass.
import { z } from 'zod';

/** Every request of a generation is answered at once; its result comes over the progress stream. */
export const PluginRequestAccepted = z.object({
  workChannelId: z.int(),
  /** The message of the channel that will hold the result. */
  workChannelMessageId: z.int().nullish(),
  /** A 3D job that can be asked for. */
  asyncJobId: z.string().nullish(),
  predictionId: z.string().nullish(),
  /** When it says that the request has ended, `content` is the result. */
  status: z.string().nullish(),
  content: z.record(z.string(), z.unknown()).nullish(),
});
export type PluginRequestAccepted = z.infer<typeof PluginRequestAccepted>;

/** What the event of a result carries. */
export const PluginStreamEventData = z.object({
  /** The address of the result, or the program of a sound code. */
  result: z.string().nullish(),
  /** The address of its animated form. */
  apng: z.string().nullish(),
  text: z.string().optional(),
  chunk: z.string().optional(),
  /** The documents that a planning turn has written. */
  documents: z
    .array(
      z.object({
        id: z.string(),
        name: z.string(),
        markdown: z.string(),
        version: z.int().nonnegative(),
        updatedAt: z.string(),
      }),
    )
    .optional(),
});
export type PluginStreamEventData = z.infer<typeof PluginStreamEventData>;

/** The questions that a sprite sheet may ask while it is made. */
export const SpriteCurationRequest = z.object({
  type: z.literal('curation_request'),
  interactionId: z.string().min(1),
  expiresAt: z.string(),
  questions: z
    .array(
      z.object({
        questionId: z.string(),
        question: z.string(),
        options: z.array(z.object({ id: z.string(), label: z.string(), description: z.string().optional() })),
        customInput: z.object({ id: z.string(), label: z.string().optional() }),
      }),
    )
    .min(1),
});
export type SpriteCurationRequest = z.infer<typeof SpriteCurationRequest>;

/** One of the options, or an answer in one's own words. */
export const CurationAnswer = z.union([
  z.object({ questionId: z.string(), selectedOptionId: z.string() }),
  z.object({ questionId: z.string(), customInputId: z.string(), text: z.string() }),
]);
export type CurationAnswer = z.infer<typeof CurationAnswer>;

/** What the service is told about one of these questions, word for word. */
export const QuestionReply = z.object({
  action: z.enum(['continue', 'cancel']),
  requestId: z.string(),
  workChannelId: z.number(),
  workChannelMessageId: z.number(),
  interactionId: z.string(),
  input: z.object({ type: z.literal('curation_answers'), answers: z.array(CurationAnswer) }).optional(),
});
export type QuestionReply = z.infer<typeof QuestionReply>;

const WorkChannelHistoryMessage = z.object({
  id: z.number().nullish(),
  content: z.unknown(),
  status: z.string(),
  createdAt: z.string(),
  /** "assistant" for results. */
  role: z.string(),
  work_channel_message_id: z.number().nullish(),
});
export type WorkChannelHistoryMessage = z.infer<typeof WorkChannelHistoryMessage>;

export const WorkChannelHistoryPage = z.object({
  /** One message that can't be understood hides no other. */
  items: z
    .array(z.unknown())
    .transform((items) => items.flatMap((item) => WorkChannelHistoryMessage.safeParse(item).data ?? [])),
  nextCursor: z.number().nullish(),
  hasNext: z.boolean().nullish(),
});

const texts = z.array(z.string()).nullish();
const tags = z.array(z.record(z.string(), z.unknown())).nullish();

/** The content of a generation's message, in both histories of the service. */
export const HistoryMessageContent = z.object({
  prompt: z.string().nullish(),
  result: z.string().nullish(),
  apng: z.string().nullish(),
  result_sheet: z.string().nullish(),
  frames: texts,
  reference_images: texts,
  refsImages: texts,
  inspector_tags: tags,
  inspectorTags: tags,
});
export type HistoryMessageContent = z.infer<typeof HistoryMessageContent>;

/** Numbers count as the texts that people would read. */
const shownText = z.union([z.string(), z.number()]).transform(String);

/** What the service has understood of a prompt, and what it wants to know before it makes the image. */
export const CurationAnalysis = z.object({
  curationType: z.string().nullish(),
  detectedIntent: z.enum(['reproduce', 'edit', 'style_ref']).nullable().catch(null),
  fields: z.record(z.string(), shownText.nullable()).default({}),
  options: z.record(z.string(), z.array(shownText)).default({}),
});
export type CurationAnalysis = z.infer<typeof CurationAnalysis>;

/** The same for music and effects. */
export const SoundCurationAnalysis = z.object({
  curationType: z.string().default(''),
  fields: z.record(z.string(), z.union([z.string(), z.number()]).nullable()).default({}),
  /** The question of each list of options. */
  questions: z.record(z.string(), z.string()).default({}),
  options: z.record(z.string(), z.array(z.union([z.string(), z.number()]))).default({}),
});
export type SoundCurationAnalysis = z.infer<typeof SoundCurationAnalysis>;
