// Looks up in a document what somebody asks about it.
import type { Language } from '../../language';
import type { Block, Design } from './design';
import { findPhrases } from './phrases';

function linesOf(block: Block): string[] {
  if (block.kind === 'text') return [];
  if (block.kind === 'list') return block.items;
  return block.rows.map(([name, ...cells]) => {
    const told = cells.map((cell, index) => `${block.columns[index + 1]}: ${cell}`);
    return `**${name}** (${told.join('; ')})`;
  });
}

/** The line that shares most words with the question; null when none shares any. */
export function findInDesign(
  { sections }: Design,
  question: string,
  language: Language,
): { heading: string; line: string } | null {
  const asked = findPhrases(question, language).flatMap((phrase) => phrase.split(' '));
  const score = (text: string) => asked.filter((word) => text.toLowerCase().includes(word)).length;
  const found = sections
    .filter(({ role }) => role !== 'open')
    .flatMap(({ heading, blocks }) =>
      blocks.flatMap(linesOf).map((line) => ({ heading, line, score: score(line) + score(heading) / 2 })),
    );
  const best = Math.max(0, ...found.map((line) => line.score));
  return best > 0 ? found.find((line) => line.score === best)! : null;
}
