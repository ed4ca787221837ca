/*
 * Feeds text to `CommandOutput` in chosen pieces and compares the lines and reports that come out,
 * so that neither the cutting nor the length of a line may change the result.
 */
import { expect, it } from 'vitest';
import { CommandOutput, type CommandReport, sentinelToken } from './commandOutput';

const token = sentinelToken('0123456789abcdef0123456789abcdef');

function read(...chunks: string[]) {
  const lines: string[] = [];
  const reports: CommandReport[] = [];
  const output = new CommandOutput({
    token,
    onLine: (line) => lines.push(line),
    onReport: (report) => reports.push(report),
  });
  for (const chunk of chunks) output.push(chunk);
  output.flush();
  return { lines, reports };
}

it('reads the same lines wherever the output is cut', () => {
  // A blank rest before a token gives no line, while `word` does; `oops` has no colon, so it gives
  // neither line nor report.
  const text = `a\r\nb\rc\n\r\n\nword${token}3:C:\\my games \r\n ${token}0:\n${token}oops\nlast`;
  const whole = read(text);
  expect(whole).toEqual({
    lines: ['a', 'b', 'c', '', '', 'word', 'last'],
    reports: [
      { exitCode: 3, cwd: 'C:\\my games' },
      { exitCode: 0, cwd: '' },
    ],
  });
  for (let cut = 0; cut <= text.length; cut += 1) expect(read(text.slice(0, cut), text.slice(cut))).toEqual(whole);
  expect(read(...text)).toEqual(whole);
});

it('cuts long lines to 4,000 units and still finds the sentinel behind them', () => {
  // The cut at 20 falls inside the 43 characters of the token; the code `x` is no number and reads
  // as 0.
  const tail = `${token}x:/tmp`;
  for (const length of [3_990, 4_000, 5_000]) {
    const { lines, reports } = read('x'.repeat(length), tail.slice(0, 20), tail.slice(20));
    expect(lines).toEqual(['x'.repeat(Math.min(length, 4_000))]);
    expect(reports).toEqual([{ exitCode: 0, cwd: '/tmp' }]);
  }
});

it('takes more output without a line end than a text can hold', () => {
  // 520 chunks of 2^20 make 545,259,520 units, beyond V8's longest string of about 2^29.
  const chunk = 'x'.repeat(2 ** 20);
  expect(read(...Array.from({ length: 520 }, () => chunk)).lines).toEqual(['x'.repeat(4_000)]);
});
