import { expect, it, vi } from 'vitest';
import { downloadCsv, toCsv } from './csv';

it('writes cells that no spreadsheet runs as a formula', () => {
  expect(
    toCsv([
      ['=1+1', 'say "hi"', ''],
      ['-5', '5', '@a'],
    ]),
  ).toBe('\uFEFF"\t=1+1","say ""hi""",""\r\n"\t-5","5","\t@a"');
});

it('offers the text as a file and releases it a second later, whatever happens', () => {
  vi.useFakeTimers();
  const createObjectURL = vi.fn<(blob: Blob) => string>(() => 'blob:1');
  const revokeObjectURL = vi.fn();
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL, revokeObjectURL }));
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    throw new Error(`${this.download} ${this.href}`);
  });
  expect(() => downloadCsv('a', 'use.csv')).toThrow('use.csv blob:1');
  expect(createObjectURL.mock.calls[0]?.[0].type).toBe('text/csv;charset=utf-8');
  vi.advanceTimersByTime(999);
  expect(revokeObjectURL).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(revokeObjectURL).toHaveBeenCalledWith('blob:1');
  click.mockRestore();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
