/*
 * Checks that any form of a notice's body, be it a document, markup, plain text or nothing, is
 * read into a document of known nodes, marks and attributes, and that its readable text survives.
 * The helpers build expected nodes and flatten a result to one string, so that most cases compare
 * texts and only a few look at the structure.
 */
import { expect, it } from 'vitest';
import { readNoticeBody } from './noticeBody';

const text = (value: string, ...marks: object[]) => ({ type: 'text', text: value, attrs: {}, marks });
const doc = (...content: unknown[]) => ({ type: 'doc', content });
/**
 * A node's own text wins; otherwise the children are joined with a bar, so "One|Two" also shows
 * where one piece ends and the next begins.
 */
const textOf = (node: { text?: string; content?: object[] }): string =>
  node.text ?? (node.content ?? []).map(textOf).join('|');

it('takes nothing but a document for one, and shows everything else as it was written', () => {
  const document = doc({ type: 'paragraph', content: [{ type: 'text', text: 'Hello' }] });
  for (const body of [JSON.stringify(document), document]) expect(textOf(readNoticeBody(body))).toBe('Hello');
  // Several of these parse as JSON and one names a real HTML element, yet none is a document or
  // markup, so each must come back character for character.
  const plain = ['2026', '"2026"', '[2026]', 'null', 'a < b', '{"date":"2026"}', 'Press <Enter>, then <Del>.'];
  for (const body of plain) expect(textOf(readNoticeBody(body))).toBe(body);
  expect(textOf(readNoticeBody({ date: 2026 }))).toBe('{"date":2026}');
  expect(textOf(readNoticeBody('<p>Press <Enter></p>'))).toBe('Press <Enter>');
  expect(textOf(readNoticeBody('One\n\nTwo'))).toBe('One|Two');
  expect(readNoticeBody(null).content).toEqual([]);
});

it('keeps the texts of a document that no view could draw', () => {
  // Cutting at the placeholder leaves the opening and the closing JSON of one quote; repeated 5000
  // times each, they write the deep nesting without building it as objects.
  const [before, after] = JSON.stringify({ type: 'blockquote', content: ['?'] }).split('"?"');
  const deep = before!.repeat(5000) + JSON.stringify(text('Deep')) + after!.repeat(5000);
  const body = readNoticeBody(JSON.stringify(doc(text('First'), '?', text('Last'))).replace('"?"', deep));
  expect(textOf(body)).toBe('First|Deep|Last');
});

it('keeps the text of frames that it does not know', () => {
  const table = { type: 'table', content: [{ type: 'cell', content: [{ type: 'text', text: 'In a table' }] }] };
  // An empty text, a number, null and an object without a type are dropped, while the table and
  // its cell give way to the text inside.
  const broken = [{ type: 'text', text: '' }, 5, null, { content: [] }];
  expect(readNoticeBody(doc(table, ...broken))).toMatchObject(doc({ type: 'text', text: 'In a table' }));
});

// Covers other schemes, a scheme disguised by a space and a line break, and an address without any
// scheme. Each is tried as a document and as markup.
it.each([
  'javascript:alert(1)',
  ' java\nscript:alert(1)',
  'file:///etc/passwd',
  'quorvel://app/',
  '/projects',
  'data:text/html,x',
])('never links to %j', (href) => {
  const link = { type: 'link', attrs: { href } };
  const written = doc({
    type: 'paragraph',
    content: [{ type: 'text', text: 'Here', marks: [link, { type: 'bold' }] }],
  });
  // Only the link mark goes; the text and the bold mark beside it stay.
  const kept = doc({ type: 'paragraph', attrs: {}, content: [text('Here', { type: 'bold', attrs: {} })] });
  expect(readNoticeBody(written)).toMatchObject(kept);
  // Building the element through the DOM lets outerHTML do the escaping of the address.
  const markup = document.createElement('a');
  markup.setAttribute('href', href);
  markup.textContent = 'Here';
  expect(JSON.stringify(readNoticeBody(markup.outerHTML))).not.toContain('link');
});

it('reads markup without what could act', () => {
  const body = readNoticeBody(
    '<p onclick="steal()">Read <a href="https://web.example/" target="_self" class="fixed">this</a></p>' +
      '<script>steal()</script><iframe src="https://evil.example"></iframe>' +
      '<img src="data:image/png;base64,AA"><img src="https://web.example/a.png" onerror="steal()">',
  );
  // The space after "Read" stays because a text follows it, not a block.
  expect(body.content?.[0]).toMatchObject({
    type: 'paragraph',
    content: [text('Read '), text('this', { type: 'link', attrs: { href: 'https://web.example/' } })],
  });
  expect(JSON.stringify(body)).not.toMatch(/steal|evil|data:|fixed|_self/);
  expect(JSON.stringify(body)).toContain('https://web.example/a.png');
});

it('reads markup as it is shown, not as it is written', () => {
  const body = readNoticeBody(`
    <h2>New</h2>
    <ul>
      <li>One <strong>bold <em>word</em></strong></li>
      <li>
        <p>Two</p>
      </li>
    </ul>
    <pre><code class="language-js">a  =
 1</code></pre>`);
  expect(body.content?.map(({ type }) => type)).toEqual(['heading', 'bulletList', 'codeBlock']);
  expect(body.content?.[0]?.attrs).toEqual({ level: 2 });
  // Indents between the elements are gone, but the code block keeps its double space and its line
  // end.
  expect(textOf(body)).toBe('New|One |bold |word|Two|a  =\n 1');
  // The third text of the first list item. Its marks run from the outermost element inwards.
  const word = body.content?.[1]?.content?.[0]?.content?.[2];
  expect(word?.marks?.map(({ type }) => type)).toEqual(['bold', 'italic']);
  expect(body.content?.[2]?.attrs).toEqual({ language: 'js' });
});
