/*
 * Sets up the editor extensions that draw a notice's body: the starter kit, images within a line,
 * and a code block that replaces the kit's own. The code block has lowlight split its text into
 * tokens, turns these into coloured spans and hands the finished element to the editor.
 */
import Image from '@tiptap/extension-image';
import { Node } from '@tiptap/react';
import StarterKit from '@tiptap/starter-kit';
import { common, createLowlight } from 'lowlight';

const lowlight = createLowlight(common);
type Token = ReturnType<typeof lowlight.highlight>['children'][number];

const TOKEN_COLOURS = new Map([
  ['hljs-comment', 'text-subtle'],
  ['hljs-keyword', 'text-accent-strong'],
  ['hljs-built_in', 'text-accent-strong'],
  ['hljs-type', 'text-accent-strong'],
  ['hljs-string', 'text-success'],
  ['hljs-number', 'text-warning'],
  ['hljs-literal', 'text-warning'],
  ['hljs-title', 'text-info'],
  ['hljs-attr', 'text-info'],
  ['hljs-name', 'text-info'],
]);

function drawToken(token: Token): Text | HTMLElement {
  if (token.type !== 'element') return document.createTextNode('value' in token ? token.value : '');
  const span = document.createElement('span');
  // The class may be a list or a single value; the first one alone picks the colour. Without a
  // match the span has no colour of its own, but its children are still drawn.
  const [name] = [token.properties.className].flat();
  span.className = TOKEN_COLOURS.get(String(name)) ?? '';
  span.append(...token.children.map(drawToken));
  return span;
}

/** Code that is only read: drawn at once with its colours. */
const HighlightedCode = Node.create({
  name: 'codeBlock',
  group: 'block',
  content: 'text*',
  marks: '',
  code: true,
  addAttributes: () => ({
    language: {
      default: null,
      parseHTML: (pre) => /\blanguage-(\S+)/.exec(pre.firstElementChild?.className ?? '')?.[1],
    },
  }),
  parseHTML: () => [{ tag: 'pre', preserveWhitespace: 'full' }],
  renderHTML: ({ node }) => {
    const { language } = node.attrs;
    // Highlighting in an unregistered language would throw, so such code goes in as one plain
    // string. A missing language becomes the word "null" or "undefined" here and ends up there
    // too.
    const tokens = lowlight.registered(String(language))
      ? lowlight.highlight(language, node.textContent).children.map(drawToken)
      : [node.textContent];
    const pre = document.createElement('pre');
    pre.append(...tokens);
    return pre;
  },
});

/** What a notice can be made of. */
export const noticeExtensions = [
  StarterKit.configure({ codeBlock: false, trailingNode: false, link: { openOnClick: false } }),
  HighlightedCode,
  Image.configure({ inline: true }),
];
