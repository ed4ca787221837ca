// What is said in a conversation with an agent: one record for every item that the screen shows.
//
// The schemas read what is stored. They drop the keys that they don't name, so that what only matters while a turn runs
// (`streamingPatch`, `turnState`) never comes back from the disk.
import { z } from 'zod';
import { AgentPatch, PatchChange } from '../codeAgent/agentPatch';

const SaidItem = z.object({
  id: z.string(),
  /** The message on the service that this item belongs to; only in planning conversations. */
  workChannelMessageId: z.number().optional(),
  /** The heading, where the item is more than a text. */
  text: z.string(),
});
const AssistantItem = SaidItem.extend({ role: z.literal('assistant') });

/** A file or some of its lines that went with a message. */
export const MessageReference = z.object({
  path: z.string(),
  startLine: z.int().positive(),
  endLine: z.int().positive(),
  label: z.string(),
  fullFile: z.boolean().optional(),
});
export type MessageReference = z.infer<typeof MessageReference>;

/** A file that went with a message. Only its name is kept. */
export const MessageAttachment = z.object({ label: z.string(), kind: z.enum(['file', 'image']).optional() });
export type MessageAttachment = z.infer<typeof MessageAttachment>;

export const UserMessage = SaidItem.extend({
  role: z.literal('user'),
  kind: z.literal('text'),
  references: z.array(MessageReference).optional(),
  attachments: z.array(MessageAttachment).optional(),
});
export type UserMessage = z.infer<typeof UserMessage>;

const AssistantText = AssistantItem.extend({
  kind: z.literal('text'),
  /** What the answer comes down to, for later turns. */
  summary: z.string().optional(),
});

export const ChatChoice = z.object({ id: z.string(), label: z.string(), description: z.string().optional() });
export type ChatChoice = z.infer<typeof ChatChoice>;

export const ChoicesMessage = AssistantItem.extend({
  kind: z.literal('choices'),
  choices: z.array(ChatChoice),
  answeredChoiceId: z.string().optional(),
});
export type ChoicesMessage = z.infer<typeof ChoicesMessage>;

/** A file that the agent made, with everything that is in it. */
export const ChatFile = z.object({
  id: z.string(),
  name: z.string(),
  kind: z.enum(['document', 'image', 'data']),
  /** Such as "3 KB"; shown where `sizeBytes` is missing. */
  sizeLabel: z.string(),
  sizeBytes: z.number().min(0).optional(),
  content: z.string(),
  mime: z.string(),
});
export type ChatFile = z.infer<typeof ChatFile>;

const FilesMessage = AssistantItem.extend({ kind: z.literal('files'), files: z.array(ChatFile) });
type FilesMessage = z.infer<typeof FilesMessage>;

/** A file that was changed in the project. */
export const ChatEdit = z.object({
  fileId: z.string(),
  path: z.string(),
  action: z.enum(['created', 'edited', 'deleted']),
});
export type ChatEdit = z.infer<typeof ChatEdit>;

export const EditsMessage = AssistantItem.extend({ kind: z.literal('edits'), edits: z.array(ChatEdit) });
export type EditsMessage = z.infer<typeof EditsMessage>;

export const CurationPrompt = z.object({
  promptId: z.string(),
  question: z.string(),
  choices: z.array(ChatChoice),
  allowFreeText: z.boolean(),
  allowMultiple: z.boolean(),
  required: z.boolean(),
  /** Where the agent takes an answer in the user's own words. */
  customInputId: z.string().optional(),
  customInputLabel: z.string().optional(),
});
export type CurationPrompt = z.infer<typeof CurationPrompt>;

/** Questions that an agent can't go on without. */
const CurationPark = z.object({
  parkId: z.string(),
  /** What the user had asked for; may be empty. */
  userQuery: z.string(),
  prompts: z.array(CurationPrompt),
  interactionId: z.string().optional(),
  /** Only of the code agent. */
  taskId: z.string().optional(),
  planObjective: z.string().optional(),
});

export const CurationAnswer = z.object({ selectedIds: z.array(z.string()), freeText: z.string().optional() });
export type CurationAnswer = z.infer<typeof CurationAnswer>;

export const CurationMessage = AssistantItem.extend({
  kind: z.literal('curation'),
  park: CurationPark,
  /** By the id of the prompt; there once the user has answered. */
  answers: z.record(z.string(), CurationAnswer).optional(),
});
export type CurationMessage = z.infer<typeof CurationMessage>;

export const PatchApprovalMessage = AssistantItem.extend({
  kind: z.literal('patchApproval'),
  summary: z.string().optional(),
  patchSequence: z.number(),
  /** With the user's decisions. */
  changes: z.array(PatchChange),
  /** As the agent proposed it; its changes have the same order. */
  patch: AgentPatch.optional(),
  decision: z.enum(['approved', 'rejected', 'expired', 'conflict']).optional(),
});
export type PatchApprovalMessage = z.infer<typeof PatchApprovalMessage>;

export const ChatMessage = z.discriminatedUnion('role', [
  UserMessage,
  z.discriminatedUnion('kind', [
    AssistantText,
    ChoicesMessage,
    FilesMessage,
    EditsMessage,
    CurationMessage,
    PatchApprovalMessage,
  ]),
]);

/** Diffs that are still being written, by the place of their change, lowest first. */
export interface StreamingPatch {
  changes: { changeIndex: number; text: string }[];
}

export type AssistantTextMessage = z.infer<typeof AssistantText> & {
  streamingPatch?: StreamingPatch;
  /** Set where a turn has ended without an answer; "unconfirmed" where nobody knows whether there is one. */
  turnState?: 'failed' | 'cancelled' | 'unconfirmed';
};

export type ChatMessage =
  | UserMessage
  | AssistantTextMessage
  | ChoicesMessage
  | FilesMessage
  | EditsMessage
  | CurationMessage
  | PatchApprovalMessage;
