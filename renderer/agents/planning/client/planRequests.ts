// The endpoints of the planning agent: what is sent to them, and what they answer.
import { z } from 'zod';
import type { ApiClient } from '../../../core/api/apiClient';
import { optionalField } from '../../../core/api/optionalField';
import { toUploadFilePart } from '../../../core/api/toUploadFilePart';
import { type AgentModel, AgentModelList } from '../../codeAgent/agentRequests';
import type { PlanCurationAnswer, PlanModelSelection } from '../planningAgent';

/**
 * Rejects the empty string, but not one made of blanks.
 */
const NonEmptyText = z.string().min(1);
const PositiveInt = z.int().positive();

/**
 * The status has to be exactly 'accepted'; a reply with any other doesn't match the schema.
 */
const PlanAccepted = z.object({
  workChannelId: z.int(),
  workChannelMessageId: z.int(),
  requestId: z.string(),
  status: z.literal('accepted'),
  model: z.string(),
  reasoningEffort: z.string(),
});
/**
 * Type and schema share a name: TypeScript keeps types and values apart, so each use picks the
 * right one.
 */
type PlanAccepted = z.infer<typeof PlanAccepted>;

const PlanAttachment = z.object({
  attachmentId: NonEmptyText,
  workChannelId: PositiveInt,
  fileName: NonEmptyText,
  mimeType: NonEmptyText,
  sizeBytes: z.number().min(0),
  expiresAt: z.string(),
});
export type PlanAttachment = z.infer<typeof PlanAttachment>;

/**
 * Version numbers start at 1. The download address must be a well-formed URL, or the whole list
 * fails to match.
 */
const PlanDocumentVersion = z.object({
  documentId: z.int(),
  version: PositiveInt,
  fileName: z.string(),
  createdAt: z.string(),
  downloadUrl: z.url(),
  isCurrent: z.boolean(),
  changeSummary: optionalField(z.string()),
});
const PlanDocumentList = z.object({
  items: z.array(
    z.object({
      documentId: z.int(),
      name: z.string(),
      currentVersion: PositiveInt,
      updatedAt: z.string(),
      versions: z.array(PlanDocumentVersion),
    }),
  ),
});
/**
 * Derived from the list's schema, so that a change there reaches the callers' type by itself.
 */
export type PlanDocumentItem = z.infer<typeof PlanDocumentList>['items'][number];
const PlanDocumentRenameResult = z.object({ documentId: z.int(), currentVersion: PositiveInt, name: z.string() });

export interface PlanStart extends PlanModelSelection {
  action: 'start';
  userInput: {
    content: ({ type: 'text'; text: string } | { type: 'attachment'; attachmentId: string; label: string })[];
  };
  projectId: number;
  /** Without one a new conversation begins. */
  workChannelId?: number;
}

/**
 * Answers the questions of a turn that exists already, so channel, message and interaction are all
 * required, unlike in a start.
 */
export interface PlanContinue {
  action: 'continue';
  workChannelId: number;
  workChannelMessageId: number;
  interactionId: string;
  input: { type: 'curation_answers'; answers: WireAnswer[] };
}

/**
 * Either chosen options or a text of one's own, never both for one question.
 */
type WireAnswer =
  { questionId: string; selectedOptionIds: string[] } | { questionId: string; customInputId: string; text: string };

/** Questions without an answer are left out. */
export function wireAnswers(answers: readonly PlanCurationAnswer[]): WireAnswer[] {
  return answers.flatMap(({ questionId, selectedOptionIds, customInputId, freeText = '' }): WireAnswer[] => {
    // Chosen options win: with selectedOptionIds ['a'] and freeText 'b', only 'a' is sent.
    if (selectedOptionIds.length > 0) return [{ questionId, selectedOptionIds }];
    // Blanks alone count as no answer.
    const text = freeText.trim();
    // A text can only be sent under the id of a custom input; without that id the question is left
    // out.
    return text && customInputId ? [{ questionId, customInputId, text }] : [];
  });
}

/**
 * URLSearchParams takes care of the escaping. Channel 7 with expectedVersion '2' gives
 * ?workChannelId=7&expectedVersion=2.
 */
const inChannel = (path: string, workChannelId: number, more: Record<string, string> = {}) =>
  `${path}?${new URLSearchParams({ workChannelId: String(workChannelId), ...more })}`;
/**
 * Escaped so that an id stays one segment of the path: 'a/b' becomes 'a%2Fb'.
 */
const documentPath = (id: string) => `/agent/plan/documents/${encodeURIComponent(id)}`;

export class PlanApi {
  constructor(private readonly api: ApiClient) {}

  async listModels(): Promise<AgentModel[]> {
    return (await this.api.get('/agent/plan/models', AgentModelList)).models;
  }

  send(request: PlanStart | PlanContinue): Promise<PlanAccepted> {
    // Each call gets a requestId of its own, so sending the same request again counts as a new one
    // here. It stands after the spread and can't be overridden by the request.
    return this.api.post('/agent/plan', { ...request, requestId: `plan_${crypto.randomUUID()}` }, PlanAccepted);
  }

  async upload(workChannelId: number, file: File): Promise<PlanAttachment> {
    // The file is turned into a form part before anything is sent, so a failure there rejects
    // without a request.
    const form = { fields: { workChannelId: String(workChannelId) }, files: [await toUploadFilePart(file, 'file')] };
    return this.api.postForm('/agent/plan/files', form, PlanAttachment);
  }

  /**
   * Takes the attachment as upload returned it, since both its id and its channel are needed.
   */
  deleteUpload({ attachmentId, workChannelId }: PlanAttachment): Promise<void> {
    return this.api.delete(inChannel(`/agent/plan/files/${encodeURIComponent(attachmentId)}`, workChannelId));
  }

  async listDocuments(workChannelId: number): Promise<PlanDocumentItem[]> {
    return (await this.api.get(inChannel('/agent/plan/documents', workChannelId), PlanDocumentList)).items;
  }

  /**
   * Sends along the version that the caller last saw. The reply is held against its schema, but
   * its new version isn't handed back.
   */
  async renameDocument(workChannelId: number, id: string, expectedVersion: number, name: string): Promise<void> {
    const path = inChannel(documentPath(id), workChannelId);
    await this.api.patch(path, { expectedVersion, name }, PlanDocumentRenameResult);
  }

  deleteDocument(workChannelId: number, id: string, expectedVersion: number): Promise<void> {
    // The expected version travels in the query here, whereas a rename has it in the body.
    return this.api.delete(inChannel(documentPath(id), workChannelId, { expectedVersion: String(expectedVersion) }));
  }
}
