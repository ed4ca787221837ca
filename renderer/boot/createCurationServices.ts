import { MemoryCurationSessionRepository } from '../projects/results/memoryCurationSessionRepository';
import { PromptKeywordExtractor } from '../three_d/curation/session/promptKeywordExtractor';

/** What the workspaces of the 3D library keep their work in, and search with. */
export function createCurationServices() {
  return { curationSessions: new MemoryCurationSessionRepository(), keywordExtractor: new PromptKeywordExtractor() };
}
