import type { ChatEdit, ChatMessage } from '../sessions/chatMessage';
import type { ChatContext, ChatSession } from '../sessions/chatSession';

export interface CodeTurn {
  sessionId: string;
  userText: string;
  lang: {
    engineName: string;
    language: string;
    /** Of source files, without the dot. */
    ext: string;
  };
  isFirstTurn: boolean;
  modelId: string;
  context?: ChatContext;
  remoteWorkspaceId?: number;
  onChunk?(text: string): void;
}

export interface CodeTurnResult {
  messages: ChatMessage[];
  /** A file that the caller is to write. */
  scaffold?: { fileName: string; content: string };
  remoteWorkspaceId?: number;
}

/** The agent that the code chat talks with where the service's own is out of reach. */
export interface CodeAgent {
  getModelOptions(): { id: string; label: string }[];
  createSession(engineName: string, newId: () => string): ChatSession;
  processTurn(turn: CodeTurn): Promise<CodeTurnResult>;
  processContextNote(note: { sessionId: string }): Promise<ChatMessage[]>;
  processDownloadAck(download: { sessionId: string; targetDir: string; edits: ChatEdit[] }): Promise<ChatMessage[]>;
}
