import { findText } from './catalogTree';
import { rememberFormat } from './rememberFormat';
import { textsIn } from './texts';

export type TextValues = Readonly<Record<string, unknown>>;

const pluralRules = rememberFormat((locale) => new Intl.PluralRules(locale));

/** The text behind a key as it is written, with its placeholders; `count` among the values chooses the plural form. */
export function findTemplate(key: string, language: string, values: TextValues = {}): string | undefined {
  const { keyed: tree, language: textLanguage } = textsIn(language);
  const count = values.count;
  if (count === undefined || count === null) return findText(tree, key);
  const category = pluralRules(textLanguage).select(Number(count));
  return findText(tree, `${key}_${category}`) ?? findText(tree, `${key}_other`) ?? findText(tree, key);
}

export function fillPlaceholders(template: string, values: TextValues = {}): string {
  return template.replace(/\{\{(\w+)\}\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? '') : '',
  );
}

/** Looks a text up in a given language, for code outside components. A missing key comes back as it is. */
export function translateKey(key: string, language: string, values?: TextValues): string {
  const template = findTemplate(key, language, values);
  return template === undefined ? key : fillPlaceholders(template, values);
}
