import { Terminal } from '@xterm/headless';
import { expect, it } from 'vitest';
import { clearTerminal } from './clearTerminal';

it.each([
  ['a prompt that fits', 'me@home:~$ '],
  ['one that is wider than the screen', `me@home:/${'a/long/way/'.repeat(5)}$ `],
])('clears all but %s, and goes on there', async (_, prompt) => {
  const screen = new Terminal({ cols: 20, rows: 8, scrollback: 100, allowProposedApi: true });
  const write = (text: string) => new Promise<void>((resolve) => screen.write(text, resolve));
  await write(`${'output\r\n'.repeat(30)}${prompt}`);
  clearTerminal(screen);
  await write('');
  await write('typed');
  const { active } = screen.buffer;
  const rows = Array.from({ length: active.length }, (_, row) => active.getLine(row)?.translateToString() ?? '');
  expect(rows.join('').trimEnd()).toBe(`${prompt}typed`);
  expect(active.length).toBe(8);
});

it('leaves the line where the console of Windows has it, which places what follows by its own rows', async () => {
  const windowsPty = { backend: 'conpty', buildNumber: 26_100 } as const;
  const screen = new Terminal({ cols: 20, rows: 8, windowsPty, allowProposedApi: true });
  const write = (text: string) => new Promise<void>((resolve) => screen.write(text, resolve));
  await write(`${'output\r\n'.repeat(30)}\x1b[5;1H\x1b[JC:\\game> `);
  clearTerminal(screen);
  await write('');
  await write('\x1b[5;10Htyped');
  const { active } = screen.buffer;
  const rows = Array.from({ length: active.length }, (_, row) => active.getLine(row)?.translateToString(true));
  expect(rows).toEqual(['', '', '', '', 'C:\\game> typed', '', '', '']);
});
