import { nowIso } from '../../projects/model/recordValues';
import type { AgentModel } from '../codeAgent/agentRequests';
import type {
  PlanCurationReply,
  PlanHistoryPage,
  PlanningAgent,
  PlanningDocument,
  PlanningState,
  PlanPrompt,
  PlanTurnResult,
} from '../planning/planningAgent';
import type { ChatMessage } from '../sessions/chatMessage';
import { CONCEPT_KEY_ART_FILE, conceptBriefFile, PLATFORM_CHOICES } from './conceptBrief';
import { MOCK_AGENT_DELAY_MS, mockMessageId, pause } from './mockReply';

const says = (text: string): ChatMessage => ({ id: mockMessageId('cm'), role: 'assistant', kind: 'text', text });

/** Plans a game without the service: asks for the genre and the platform, then hands out a first brief. */
export class MockPlanningAgent implements PlanningAgent {
  async listModels(): Promise<AgentModel[]> {
    return [{ id: 'mock', supportedReasoningEfforts: ['medium'], defaultReasoningEffort: 'medium' }];
  }

  createInitialMessages(): ChatMessage[] {
    return [];
  }

  createInitialState(): PlanningState {
    return { step: 0, answers: {} };
  }

  async processTurn({ state, text }: Pick<PlanPrompt, 'state' | 'text'>): Promise<PlanTurnResult> {
    await pause(MOCK_AGENT_DELAY_MS);
    const step = state.step + 1;
    const asked = { 1: 'genre', 2: 'platform' }[step];
    const answers = { ...state.answers, ...(asked && { [asked]: text }) };
    const next = { ...state, step, answers };

    if (step === 1) {
      const question: ChatMessage = {
        id: mockMessageId('cm'),
        role: 'assistant',
        kind: 'choices',
        text: 'Got it. Which platform is the primary target?',
        choices: PLATFORM_CHOICES,
      };
      return { state: next, messages: [question] };
    }
    const { genre, platform } = answers;
    const brief = conceptBriefFile(genre || 'Action RPG', platform || 'PC');
    const document = (markdown: string, version: number): PlanningDocument => ({
      id: 'game-concept-brief',
      name: brief.name,
      markdown,
      version,
      updatedAt: nowIso(),
    });
    if (step === 2) {
      const files: ChatMessage = {
        id: mockMessageId('cm'),
        role: 'assistant',
        kind: 'files',
        text: 'Generated from our conversation so far:',
        files: [brief, CONCEPT_KEY_ART_FILE],
      };
      const opening = "Thanks — that's enough to draft a starting brief. Here are some files you can download.";
      return { state: next, messages: [says(opening), files], documents: [document(brief.content, 1)] };
    }
    const noted = `${brief.content}\n## Notes\n\n- ${text}\n`;
    return {
      state: next,
      messages: [
        says(
          "Noted. I've folded that into the plan. Ask me to expand a section, list assets, or draft another document whenever you're ready.",
        ),
      ],
      ...(genre && platform && { documents: [document(noted, step - 1)] }),
    };
  }

  continueCuration({ state, answers }: PlanCurationReply): Promise<PlanTurnResult> {
    const { pendingCuration: _, ...rest } = state;
    const texts = answers.map(({ freeText, selectedOptionIds }) => freeText || selectedOptionIds.join(', '));
    return this.processTurn({ state: rest, text: texts.filter(Boolean).join('\n') });
  }

  async listDocuments(): Promise<PlanningDocument[]> {
    return [];
  }

  async readDocumentMarkdown(): Promise<string> {
    return '';
  }

  async listMessages(): Promise<PlanHistoryPage> {
    return { items: [], nextCursor: null, hasNext: false };
  }

  async renameDocument(): Promise<void> {}

  async deleteDocument(): Promise<void> {}
}
