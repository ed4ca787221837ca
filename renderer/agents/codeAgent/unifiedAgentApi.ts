import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { optionalField } from '../../core/api/optionalField';
import { toUploadFilePart } from '../../core/api/toUploadFilePart';
import { logAgentDebug, logAgentError } from './agentDebugLog';
import {
  type AgentContinueRequest,
  AgentModelList,
  type AgentModelOption,
  type AgentTurnRequest,
  type SentContentItem,
  type SummaryRequest,
} from './agentRequests';

const NonEmptyText = z.string().min(1);

const AgentAccepted = z.object({
  taskId: NonEmptyText,
  usageGroupId: optionalField(NonEmptyText),
  requestId: NonEmptyText,
  operationType: z.literal('agent'),
  status: z.literal('accepted'),
});
export type AgentAccepted = z.infer<typeof AgentAccepted>;

const SummaryAccepted = z.object({
  operationId: NonEmptyText,
  usageGroupId: optionalField(NonEmptyText),
  requestId: NonEmptyText,
  operationType: z.literal('summary'),
  status: z.literal('accepted'),
});
type SummaryAccepted = z.infer<typeof SummaryAccepted>;

/** A file that the service holds for the agent. */
const AgentFile = z.object({
  attachmentId: NonEmptyText,
  filename: optionalField(z.string()),
  mimeType: optionalField(z.string()),
  size: optionalField(z.number().min(0)),
  expiresAt: optionalField(z.string()),
});
export type AgentFile = z.infer<typeof AgentFile>;
const AgentFileList = z.object({ files: z.array(AgentFile) });

/** The question that an uploaded file answers. */
interface CodeDelivery {
  taskId: string;
  interactionId: string;
  queryId: string;
  path: string;
}

/** What the application asks of the code agent. What comes of it is told on the event stream. */
export class UnifiedAgentApi {
  constructor(private readonly api: ApiClient) {}

  async listModels(): Promise<AgentModelOption[]> {
    const { models } = await this.api.get('/agent/models', AgentModelList);
    return models.map(({ id, supportedReasoningEfforts: efforts, defaultReasoningEffort: defaultEffort }) => ({
      id,
      label: id,
      efforts,
      defaultEffort,
    }));
  }

  start({ userInput, ...request }: AgentTurnRequest): Promise<AgentAccepted> {
    const content = userInput.content.map((item): SentContentItem => {
      if (item.type !== 'code_reference') return item;
      const { type, path, startLine, endLine, content } = item;
      return { type, path, startLine, endLine, content };
    });
    const body = { ...request, userInput: { ...userInput, content } };
    return logged('start', body, () => this.api.post('/agent', body, AgentAccepted));
  }

  continue(request: AgentContinueRequest): Promise<AgentAccepted> {
    return logged('continue', request, () => this.api.post('/agent', request, AgentAccepted));
  }

  /** An attachment of a message, or else what the agent has asked for. */
  async uploadFile(localProjectId: string, file: File, delivery?: CodeDelivery): Promise<AgentFile> {
    const fields = { localProjectId, uploadType: delivery ? 'code_delivery' : 'attachment', ...delivery };
    const form = { fields, files: [await toUploadFilePart(file, 'file')] };
    return logged('upload', fields, () => this.api.postForm('/agent/files', form, AgentFile));
  }

  listFiles(localProjectId: string): Promise<{ files: AgentFile[] }> {
    return this.api.get(`/agent/files?localProjectId=${encodeURIComponent(localProjectId)}`, AgentFileList);
  }

  deleteFile(attachmentId: string): Promise<void> {
    return this.api.delete(`/agent/files/${encodeURIComponent(attachmentId)}`);
  }

  startSummary(request: SummaryRequest): Promise<SummaryAccepted> {
    return logged('summary', request, () => this.api.post('/agent/summary', request, SummaryAccepted));
  }
}

async function logged<T>(what: string, body: unknown, send: () => Promise<T>): Promise<T> {
  logAgentDebug(`${what} request`, body);
  try {
    const reply = await send();
    logAgentDebug(`${what} reply`, reply);
    return reply;
  } catch (error) {
    logAgentError(what, error);
    throw error;
  }
}
