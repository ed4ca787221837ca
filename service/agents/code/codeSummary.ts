// Folds older parts of a conversation into a summary that goes along with later requests.
import { oneLine } from '../fillText';
import type { Summary } from './requests';

const LONGEST_LINE = 160;
const MOST_LINES = 40;

const line = (text: string) => oneLine(text).slice(0, LONGEST_LINE);

export function summarise({ baseSummary, legacyBlocks }: Summary): Record<string, unknown> {
  const { snapshot } = baseSummary;
  const before = Array.isArray(snapshot.exchanges) ? snapshot.exchanges : [];
  const exchanges = legacyBlocks.map(({ user, assistant }) => ({
    asked: line(user.text),
    answered: line(assistant.summary || assistant.text),
  }));
  return { exchanges: [...before, ...exchanges].slice(-MOST_LINES) };
}
