// The language that somebody writes in: agents answer in it, whatever the application is set to.
import type { Language } from '../language';

const count = (text: string, words: RegExp) => text.match(words)?.length ?? 0;

/** Too little text, "ok" or a name, says nothing: then it is the language of the conversation so far. */
export function languageOfText(text: string, otherwise: Language): Language {
  if (count(text, /[가-힣]/g) > 1) return 'ko';
  const french = count(
    text,
    /(?<!\p{L})(un|une|des|les?|la|du|et|est|dans|pour|avec|sur|qui|où|jeu|ajoute|plus|merci|fais|mets|ce|cette|en|[cdjlmnqst]['’])(?!\p{L}{2})/giu,
  );
  const english = count(
    text,
    /\b(the|an?|and|of|is|are|in|for|with|on|who|where|game|add|more|thanks|make|this|that|to|it|what|why|how|explain|rename|fix|write|comment|create|player)\b/gi,
  );
  if (french === english) return otherwise;
  return french > english ? 'fr' : 'en';
}
