export interface KeywordSource {
  prompt?: string;
  styleFamily?: string;
  styleProfile?: string;
}

/** Finds what the library is searched for. */
export interface KeywordExtractor {
  extract(source: KeywordSource): Promise<string[]>;
}

const STOP_WORDS: ReadonlySet<string> = new Set('a an the with and of for in on to is character'.split(' '));
const MOST_KEYWORDS = 12;

/** Takes the words of the prompt itself, behind the chosen style. */
export class PromptKeywordExtractor implements KeywordExtractor {
  async extract({ prompt = '', styleFamily, styleProfile }: KeywordSource): Promise<string[]> {
    const styles = [styleFamily, styleProfile].flatMap((style) => style?.toLowerCase() || []);
    const words = prompt
      .toLowerCase()
      .split(/[^a-z0-9]+/)
      .filter((word) => word.length > 1 && !STOP_WORDS.has(word));
    return [...new Set([...styles, ...words])].slice(0, MOST_KEYWORDS);
  }
}
