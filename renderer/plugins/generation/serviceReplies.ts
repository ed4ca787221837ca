// What the generation service sends: its answers to requests, what its progress events carry, and the history of a work
// channel. Everything is checked when it arrives; unknown fields pass.
import { z } from 'zod';
import { fieldOr, optionalField } from '../../core/api/optionalField';

/** Every request of a generation is answered at once; its result comes over the progress stream. */
export const PluginRequestAccepted = z.object({
  workChannelId: z.int(),
  /** The message of the channel that will hold the result. */
  workChannelMessageId: z.int().nullish(),
  /** A 3D job that can be asked for. */
  asyncJobId: optionalField(z.string()),
  predictionId: optionalField(z.string()),
  /** When it says that the request has ended, `content` is the result. */
  status: optionalField(z.string()),
  content: optionalField(z.record(z.string(), z.unknown())),
});
export type PluginRequestAccepted = z.infer<typeof PluginRequestAccepted>;

/** What the event of a result carries. */
export const PluginStreamEventData = z.object({
  /** The address of the result, or the program of a sound code. */
  result: optionalField(z.string()),
  /** The address of its animated form. */
  apng: optionalField(z.string()),
  text: optionalField(z.string()),
  chunk: optionalField(z.string()),
  /** The documents that a planning turn has written. */
  documents: optionalField(
    z.array(
      z.object({
        id: z.string(),
        name: z.string(),
        markdown: z.string(),
        version: z.int().nonnegative(),
        updatedAt: z.string(),
      }),
    ),
  ),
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
        options: z.array(z.object({ id: z.string(), label: z.string(), description: optionalField(z.string()) })),
        customInput: z.object({ id: z.string(), label: optionalField(z.string()) }),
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
  id: optionalField(z.number()),
  content: z.unknown(),
  status: z.string(),
  createdAt: z.string(),
  /** "assistant" for results. */
  role: z.string(),
  work_channel_message_id: optionalField(z.number()),
});
export type WorkChannelHistoryMessage = z.infer<typeof WorkChannelHistoryMessage>;

export const WorkChannelHistoryPage = z.object({
  /** One message that can't be understood hides no other. */
  items: z
    .array(z.unknown())
    .transform((items) => items.flatMap((item) => WorkChannelHistoryMessage.safeParse(item).data ?? [])),
  nextCursor: optionalField(z.number()),
  hasNext: optionalField(z.boolean()),
});

const texts = optionalField(z.array(z.string()));
const tags = optionalField(z.array(z.record(z.string(), z.unknown())));

/** The content of a generation's message, in both histories of the service. */
export const HistoryMessageContent = z.object({
  prompt: optionalField(z.string()),
  result: optionalField(z.string()),
  apng: optionalField(z.string()),
  result_sheet: optionalField(z.string()),
  frames: texts,
  reference_images: texts,
  refsImages: texts,
  inspector_tags: tags,
  inspectorTags: tags,
});

/** The addresses of a result, or the program of a sound code. Nothing else that comes with it can spoil it. */
export const MediaResult = HistoryMessageContent.pick({ result: true, apng: true });

/** Numbers count as the texts that people would read. */
const shownText = z.union([z.string(), z.number()]).transform(String);

/** What the service has understood of a prompt, and what it wants to know before it makes the image. */
export const CurationAnalysis = z.object({
  curationType: optionalField(z.string()),
  detectedIntent: z.enum(['reproduce', 'edit', 'style_ref']).nullable().catch(null),
  fields: fieldOr(z.record(z.string(), shownText.nullable()), {}),
  options: fieldOr(z.record(z.string(), z.array(shownText)), {}),
});
export type CurationAnalysis = z.infer<typeof CurationAnalysis>;

/** As `CurationAnalysis`, for music and effects. */
export const SoundCurationAnalysis = z.object({
  curationType: fieldOr(z.string(), ''),
  fields: fieldOr(z.record(z.string(), z.union([z.string(), z.number()]).nullable()), {}),
  /** The question of each list of options. */
  questions: fieldOr(z.record(z.string(), z.string()), {}),
  options: fieldOr(z.record(z.string(), z.array(z.union([z.string(), z.number()]))), {}),
});
export type SoundCurationAnalysis = z.infer<typeof SoundCurationAnalysis>;
