// Texts that the service answers in the caller's language.
import type { Context } from 'hono';
import { z } from 'zod';

/** One text for every language, or one for each; English stands in for a missing one. */
export const Text = z.union([
  z.string(),
  z.object({ en: z.string(), ko: z.string().optional(), fr: z.string().optional() }),
]);
type Text = z.infer<typeof Text>;

export type Language = 'en' | 'ko' | 'fr';

export function languageOf(c: Context): Language {
  const primary = c.req.header('accept-language')?.trim().slice(0, 2).toLowerCase();
  return primary === 'ko' || primary === 'fr' ? primary : 'en';
}

export function inLanguage(text: Text, language: Language): string {
  return typeof text === 'string' ? text : (text[language] ?? text.en);
}
