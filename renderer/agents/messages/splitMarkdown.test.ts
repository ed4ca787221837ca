// @vitest-environment node
import { expect, it } from 'vitest';
import { splitMarkdown } from './splitMarkdown';

it('cuts a text only where its pieces can stand alone', () => {
  const pieces = [
    '## Loop',
    'Two lines\nof one paragraph.',
    '1. First\n\n   more of it\n\n2. Second\n   - inner',
    '```gd\nfunc a():\n\n~~~\n\tpass\n```',
    '| a | b |\n| - | - |\n| 1 | 2 |',
    '````\n```\n\nstill code',
  ];
  expect(splitMarkdown(pieces.join('\n\n')).map((piece) => piece.trim())).toEqual(pieces);
});

it('changes only its last piece as the text grows', () => {
  const text = '# Title\n\nSome *words*\n\n- one\n- two\n\nThe end.';
  let before: string[] = [];
  for (let length = 1; length <= text.length; length++) {
    const pieces = splitMarkdown(text.slice(0, length));
    expect(pieces.slice(0, before.length - 1)).toEqual(before.slice(0, -1));
    before = pieces;
  }
  expect(before).toHaveLength(4);
});

it('leaves a text whole whose parts need each other', () => {
  const text = 'See [the chart][1].\n\nAnd more.\n\n[1]: https://a.kr';
  expect(splitMarkdown(text)).toEqual([text]);
});
