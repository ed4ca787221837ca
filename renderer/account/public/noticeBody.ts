// A notice's body comes from outside into a page that can reach files. Whatever form it has, it becomes a document of the
// nodes, marks and attributes below; nothing else gets as far as the view.
import { generateJSON, type JSONContent } from '@tiptap/react';
import { z } from 'zod';
import { noticeExtensions } from './noticeExtensions';

const NODES = new Map<string, readonly string[]>([
  ['doc', []],
  ['paragraph', []],
  ['heading', ['level']],
  ['blockquote', []],
  ['bulletList', []],
  ['orderedList', ['start']],
  ['listItem', []],
  ['codeBlock', ['language']],
  ['horizontalRule', []],
  ['hardBreak', []],
  ['image', ['src', 'alt', 'title']],
  ['text', []],
]);

const MARKS = new Map<string, readonly string[]>([
  ['bold', []],
  ['italic', []],
  ['strike', []],
  ['underline', []],
  ['code', []],
  ['link', ['href']],
]);

const Part = z.object({
  type: z.string(),
  attrs: z.record(z.string(), z.unknown()).nullish(),
  text: z.string().optional(),
  marks: z.array(z.unknown()).optional(),
  content: z.array(z.unknown()).optional(),
});
type Part = z.infer<typeof Part>;

const hasScheme = (address: unknown, schemes: readonly string[]) =>
  typeof address === 'string' && URL.canParse(address) && schemes.includes(new URL(address).protocol);

function keepListed({ type, attrs }: Part, listed: ReadonlyMap<string, readonly string[]>) {
  const names = listed.get(type);
  return (
    names && {
      type,
      attrs: Object.fromEntries(
        names.map((name) => [name, attrs?.[name]] as const).filter(([, value]) => value != null),
      ),
    }
  );
}

function allowedMarks(value: unknown): { type: string; attrs: Record<string, unknown> }[] {
  const { data } = Part.safeParse(value);
  const mark = data && keepListed(data, MARKS);
  if (!mark || (mark.type === 'link' && !hasScheme(mark.attrs.href, ['http:', 'https:', 'mailto:']))) return [];
  return [mark];
}

/** A frame that isn't known goes, and what stands in it stays. */
function allowedNodes(value: unknown): JSONContent[] {
  const { data } = Part.safeParse(value);
  if (!data) return [];
  const content = data.content?.flatMap(allowedNodes) ?? [];
  const node = keepListed(data, NODES);
  if (!node) return content;
  if (node.type === 'text')
    return data.text ? [{ ...node, text: data.text, marks: (data.marks ?? []).flatMap(allowedMarks) }] : [];
  if (node.type === 'image' && !hasScheme(node.attrs.src, ['http:', 'https:'])) return [];
  return [{ ...node, content }];
}

const isDocument = (value: unknown) => Part.safeParse(value).data?.type === 'doc';

const isKnownTag = (name: string) => !(document.createElement(name) instanceof HTMLUnknownElement);

/** Some write "press <Enter>" and mean it. */
const escapeUnknownTags = (text: string) =>
  text.replace(/<\/?([a-z][a-z0-9]*)[^>]*>/gi, (tag, name) => (isKnownTag(name) ? tag : tag.replace('<', '&lt;')));

function parseDocument(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    // Anything else that is JSON, such as "2026", is a text.
    if (isDocument(value)) return value;
  } catch {}
  const markup = escapeUnknownTags(text);
  if (/<\/[a-z]|<(p|br|hr|img)\b/i.test(markup)) return generateJSON(markup, noticeExtensions);
  const paragraphs = text.split(/\n+/).map((line) => ({ type: 'paragraph', content: [{ type: 'text', text: line }] }));
  return { type: 'doc', content: paragraphs };
}

export function readNoticeBody(content: unknown): JSONContent {
  const empty = { type: 'doc', content: [] };
  if (content == null) return empty;
  const [body] = allowedNodes(parseDocument(typeof content === 'string' ? content : JSON.stringify(content)));
  return body ?? empty;
}
