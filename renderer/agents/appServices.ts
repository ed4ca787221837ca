// The services of this room in the application's record. `boot` builds them.
import type { CodeAgent } from './codeAgent/codeAgent';
import type { UnifiedAgent } from './codeAgent/unifiedAgent';
import type { PlanningAgent } from './planning/planningAgent';
import type { PlanTurnJournal } from './planning/state/planTurnJournal';
import type { ChatSessionStore } from './sessions/chatSession';

declare module '../core/services' {
  interface AppServices {
    chatSessions: ChatSessionStore;
    planningAgent: PlanningAgent;
    planTurnJournal: PlanTurnJournal;
    /** Answers where there is no unified agent. */
    codeAgent: CodeAgent;
    /** null without the desktop shell or without the server. */
    unifiedCodeAgent: UnifiedAgent | null;
    /** No such agent exists yet. */
    godotEditorAgent: null;
  }
}
