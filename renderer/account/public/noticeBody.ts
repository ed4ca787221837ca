// A notice's body comes from outside into a page that can reach files. Whatever form it has, it becomes a document of the
// nodes, marks and attributes below; nothing else gets as far as the view.
import { z } from 'zod';
import { optionalField } from '../../core/api/optionalField';
import { isTooDeep } from '../../core/isTooDeep';

/**
 * Each node type with the attributes that it may keep. A new type needs an entry here, or
 * allowedNodes unwraps it.
 */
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

/**
 * The same for marks. A mark that is not listed is dropped, while the text that it was on stays.
 */
const MARKS = new Map<string, readonly string[]>([
  ['bold', []],
  ['italic', []],
  ['strike', []],
  ['underline', []],
  ['code', []],
  ['link', ['href']],
]);

/** The HTML elements that stand for one of them. Others are unwrapped: their content stays. */
const PART_OF_TAG: Readonly<Record<string, string>> = {
  P: 'paragraph',
  BLOCKQUOTE: 'blockquote',
  UL: 'bulletList',
  OL: 'orderedList',
  LI: 'listItem',
  PRE: 'codeBlock',
  HR: 'horizontalRule',
  BR: 'hardBreak',
  IMG: 'image',
  B: 'bold',
  STRONG: 'bold',
  I: 'italic',
  EM: 'italic',
  S: 'strike',
  DEL: 'strike',
  STRIKE: 'strike',
  U: 'underline',
  CODE: 'code',
  A: 'link',
};
/**
 * Their content is not meant for reading, so partsOf drops these whole instead of unwrapping them.
 */
const WITHOUT_TEXT = new Set(['SCRIPT', 'STYLE', 'TITLE', 'TEMPLATE', 'IFRAME', 'OBJECT', 'NOSCRIPT']);
/**
 * Parts that stand within a line, so the space beside them counts. Every other type is a block to
 * withoutSpaceAround.
 */
const INLINE = new Set(['text', 'hardBreak', 'image']);

/**
 * One loose shape for nodes and marks alike. Children and marks stay unknown here and are checked
 * one by one later, so a broken child does not cost its parent.
 */
const Part = z.object({
  type: z.string(),
  attrs: optionalField(z.record(z.string(), z.unknown())),
  text: optionalField(z.string()),
  marks: optionalField(z.array(z.unknown())),
  content: optionalField(z.array(z.unknown())),
});
type Part = z.infer<typeof Part>;

type Attributes = Record<string, unknown>;
export interface NoticeMark {
  type: string;
  attrs: Attributes;
}
export interface NoticeNode {
  type: string;
  attrs: Attributes;
  text?: string;
  marks?: NoticeMark[];
  content?: NoticeNode[];
}

/**
 * The address is parsed, not compared as text, because the parser drops outer spaces and line
 * breaks: " java\nscript:alert(1)" has the protocol "javascript:". A relative address such as
 * "/projects" does not parse on its own and is refused.
 */
const hasScheme = (address: unknown, schemes: readonly string[]) =>
  typeof address === 'string' && URL.canParse(address) && schemes.includes(new URL(address).protocol);

/**
 * Undefined for a type that is not listed. Otherwise a new object is built from the listed names,
 * so an attribute such as a link's target cannot slip through; null and undefined values are left
 * out.
 */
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

/**
 * Gives a list of one or none, so that flatMap drops what is refused.
 */
function allowedMarks(value: unknown): NoticeMark[] {
  const { data } = Part.safeParse(value);
  const mark = data && keepListed(data, MARKS);
  if (!mark || (mark.type === 'link' && !hasScheme(mark.attrs.href, ['http:', 'https:', 'mailto:']))) return [];
  return [mark];
}

/** An unknown node is unwrapped: its content stays. */
function allowedNodes(value: unknown): NoticeNode[] {
  const { data } = Part.safeParse(value);
  if (!data) return [];
  // This recursion follows the nesting of the document, which is why readNoticeBody flattens one
  // that is too deep first.
  const content = data.content?.flatMap(allowedNodes) ?? [];
  const node = keepListed(data, NODES);
  if (!node) return content;
  // An empty text is dropped, since the editor's document model does not allow empty text nodes.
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

function attributesOf(element: Element): Attributes {
  const given = Object.fromEntries(Array.from(element.attributes, ({ name, value }) => [name, value]));
  if (/^H[1-6]$/.test(element.tagName)) return { level: Number(element.tagName[1]) };
  if (element.tagName === 'OL') return { start: Number(given.start) || 1 };
  if (element.tagName !== 'PRE') return given;
  // The language is in the class of the element inside the pre: "language-js" gives "js". Without
  // such a class it is undefined, and keepListed leaves it out.
  return { language: /\blanguage-(\S+)/.exec(element.firstElementChild?.className ?? '')?.[1] };
}

/** Line ends and indents between the elements are the writer's, not the reader's. */
function withoutSpaceAround(content: Part[]): Part[] {
  // No neighbour means the edge of the parent, where space is trimmed as it is beside a block.
  const isBlock = (part: Part | undefined) => part === undefined || !INLINE.has(part.type);
  return content.flatMap((part, index) => {
    if (part.type !== 'text') return [part];
    let { text = '' } = part;
    if (isBlock(content[index - 1])) text = text.trimStart();
    if (isBlock(content[index + 1])) text = text.trimEnd();
    // An indent between two blocks is empty by now and goes altogether.
    return text ? [{ ...part, text }] : [];
  });
}

/**
 * Turns a DOM node into parts. Marks have no node of their own in the result, so they are gathered
 * on the way down and put on each text. An element that stands for no node gives way to its
 * children, hence the list.
 */
function partsOf(node: Node, marks: readonly Part[] = []): Part[] {
  // A run of white space becomes one space, as a browser shows it.
  if (node instanceof Text) return [{ type: 'text', text: node.data.replace(/\s+/g, ' '), marks: [...marks] }];
  if (!(node instanceof Element) || WITHOUT_TEXT.has(node.tagName)) return [];
  const type = PART_OF_TAG[node.tagName] ?? (/^H[1-6]$/.test(node.tagName) ? 'heading' : undefined);
  const part = { type: type ?? '', attrs: attributesOf(node) };
  // The raw text is taken without visiting the children: spaces and line ends survive, and a code
  // element inside does not become a mark.
  if (type === 'codeBlock') return [{ ...part, content: [{ type: 'text', text: node.textContent ?? '' }] }];
  const inside = type && MARKS.has(type) ? [...marks, part] : marks;
  const content = Array.from(node.childNodes).flatMap((child) => partsOf(child, inside));
  return type && NODES.has(type) ? [{ ...part, content: withoutSpaceAround(content) }] : content;
}

function parseDocument(text: string): unknown {
  try {
    // Text that is not JSON throws here and goes on to be read as markup or plain text.
    const value: unknown = JSON.parse(text);
    // Anything else that is JSON, such as "2026", is a text.
    if (isDocument(value)) return value;
  } catch {}
  // Escaping comes before parsing, or the parser would take "<Enter>" for an element and its name
  // would vanish from the text.
  const markup = escapeUnknownTags(text);
  // Markup needs a closing tag or one of these four elements. "Press <Enter>, then <Del>." has
  // neither, so it stays plain text although del is a real element.
  if (/<\/[a-z]|<(p|br|hr|img)\b/i.test(markup)) {
    // A document of `DOMParser` loads nothing and runs nothing.
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    return { type: 'doc', content: withoutSpaceAround(partsOf(body)) };
  }
  // Splits the text as given, not the escaped markup, so no "&lt;" shows up. Several line ends in
  // a row count as one break.
  const paragraphs = text.split(/\n+/).map((line) => ({ type: 'paragraph', content: [{ type: 'text', text: line }] }));
  return { type: 'doc', content: paragraphs };
}

const contentOf = (value: unknown): unknown[] => Part.safeParse(value).data?.content ?? [];

/** Only the texts of a document, one below the other. */
function withoutFrames(document: unknown): unknown {
  const texts: unknown[] = [];
  // A stack of its own instead of recursion, because this runs on documents that are nested too
  // deeply.
  const left = [document];
  while (left.length > 0) {
    const part = left.pop();
    if (Part.safeParse(part).data?.type === 'text') texts.push({ type: 'paragraph', content: [part] });
    // Reversed, since pop takes the last one: the first child then comes out first and the texts
    // keep their order.
    left.push(...contentOf(part).toReversed());
  }
  return { type: 'doc', content: texts };
}

export function readNoticeBody(content: unknown): NoticeNode {
  const empty = { type: 'doc', attrs: {}, content: [] };
  if (content == null) return empty;
  // An object is written out as JSON and read like a string, so one that is no document is shown
  // as its JSON text.
  const document = parseDocument(typeof content === 'string' ? content : JSON.stringify(content));
  const [body] = allowedNodes(isTooDeep(document, contentOf) ? withoutFrames(document) : document);
  return body ?? empty;
}
