// @vitest-environment node
import { expect, it } from 'vitest';
import { isBeyondMarkdown } from './isBeyondMarkdown';

const deeper = (mark: string) => Array.from({ length: 150 }, (_, depth) => '  '.repeat(depth) + mark).join('\n');

it.each([
  ['quotes', `${'>'.repeat(3000)}a`],
  ['lists', '+ '.repeat(1500)],
  ['numbers', `${'1. '.repeat(1500)}a`],
  ['a list that goes in with each line', deeper('- a')],
  ['a list whose texts go on in the next line', deeper('- a\nb')],
  ['emphasis', `${'*a _b '.repeat(1500)}c${'_ d*'.repeat(1500)}`],
  ['emphasis that nothing ends', '*a '.repeat(1500)],
  ['pictures in pictures', `${'![a'.repeat(1000)}${'](x)'.repeat(1000)}`],
  ['a list', '- a\n'.repeat(2000)],
  ['data', JSON.stringify(Array.from({ length: 2000 }, (_, id) => ({ id, tags: [['a'], ['b']] })))],
  ['a code block that ends too early', `\`\`\`\n>\n\`\`\`\n${'> '.repeat(101)}a`],
])('takes %s without an end for no Markdown', (_, text) => {
  expect(isBeyondMarkdown(text)).toBe(true);
});

it.each([
  ['ninety quotes', `${'> '.repeat(90)}a`],
  ['a line between two parts', `a\n\n${'- '.repeat(300)}\n\n${'* '.repeat(300)}`],
  ['marks that stand for themselves', '*a _b ~c [d 2 * 3 snake_case \\*\n'.repeat(400)],
  [
    'a long table',
    `| Item | Effect |\n|---|---|\n${'| Sword of the moon | **12** damage at night, 6 by day |\n'.repeat(600)}`,
  ],
  [
    '250 steps',
    Array.from({ length: 250 }, (_, step) => `${step + 1}. ${'**적**을 세 번 공격한다. '.repeat(4)}`).join('\n'),
  ],
  ['a table with long rows', `| a | b |\n|---|---|\n${`| a | ${'words of a row '.repeat(40)} |\n`.repeat(60)}`],
  ['60,000 characters without a blank line', '달이 뜨고 배는 3~5분을 기다립니다. '.repeat(2800)],
  ['many lists', '- *a*\n  - **b** [c](d)\n    1. `e`\n\n'.repeat(3000)],
  ['code', `- a\n\n  ~~~\n${`  ${'> '.repeat(200)}\n${' '.repeat(300)}- a\n`.repeat(300)}  ~~~`],
])('takes %s for Markdown', (_, text) => {
  expect(isBeyondMarkdown(text)).toBe(false);
});
