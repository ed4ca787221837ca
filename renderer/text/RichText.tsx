import { Fragment, type ReactNode } from 'react';
import { useUiLanguage } from './runtime';
import { fillPlaceholders, findTemplate, type TextValues } from './translateKey';

const MARKUP = /<(strong|code)>(.*?)<\/\1>/g;

interface RichTextProps {
  /** A key of the catalogues whose text holds `<strong>` or `<code>`. */
  textKey: string;
  values?: TextValues;
}

/** Draws a keyed text with its markup. The markup is read before the values go in, so values are always plain text. */
export function RichText({ textKey, values }: RichTextProps): ReactNode {
  const template = findTemplate(textKey, useUiLanguage(), values) ?? textKey;
  const parts: ReactNode[] = [];
  let end = 0;
  for (const { 0: match, 1: tag, 2: content = '', index } of template.matchAll(MARKUP)) {
    const Element = tag as 'strong' | 'code';
    parts.push(
      <Fragment key={index}>
        {fillPlaceholders(template.slice(end, index), values)}
        <Element>{fillPlaceholders(content, values)}</Element>
      </Fragment>,
    );
    end = index + match.length;
  }
  return [...parts, fillPlaceholders(template.slice(end), values)];
}
