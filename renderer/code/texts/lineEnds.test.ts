// @vitest-environment node
import { expect, it } from 'vitest';
import { keepLineEnds } from './lineEnds';

it.each([
  ['nothing to keep', '', 'a\nb', 'a\nb'],
  ['the file of Windows', 'a\r\nb\r\nc', 'a\nB\nnew\nc', 'a\r\nB\r\nnew\r\nc'],
  ['the file of Linux', 'a\nb\n', 'a\r\nb\r\nc', 'a\nb\nc'],
  ['one letter in a mixed file', 'a\r\nb\nc\r\nd', 'a\r\nbx\r\nc\r\nd', 'a\r\nbx\nc\r\nd'],
  ['a line more in a mixed file', 'a\nb\r\nc\nd\n', 'a\nb\nnew\nc\nd\n', 'a\nb\r\nnew\r\nc\nd\n'],
  ['changes around a line that stays', 'a\nb\r\nc\nd\r\ne', 'A\nB\nc\nD\ne', 'A\nB\r\nc\nD\r\ne'],
  ['lines that go', 'a\nb\r\nc\nd\r\ne', 'a\r\nd\r\ne', 'a\nd\r\ne'],
  ['a changed line where others are new', 'a\nb\r\nc\nd\n', 'a\nbx\nc\nnew\nd\n', 'a\nbx\r\nc\nnew\nd\n'],
  ['lines between two empty ones', 'a\r\nb\n\r\nc\nd', 'a\n\nb\n\nc\ndx', 'a\r\n\r\nb\n\r\nc\ndx'],
  ['an empty line after an old end', 'a\rb\r\nc\n', 'a\n\nc\n', 'a\r\r\nc\n'],
  ['an end of its own where the last line had none', 'a\r\nb\nc', 'a\nb\nc\nd', 'a\r\nb\nc\nd'],
  [
    'a table whose every line changes',
    'k,a,b\r\n1,"x\ny",\r\n2,z,\r\n',
    'k;a;b\n0;;\n1;"x\ny";"X\nY"\n2;z;Z\n',
    'k;a;b\r\n0;;\r\n1;"x\ny";"X\nY"\r\n2;z;Z\r\n',
  ],
])('keeps the line ends of %s', (_, before, text, expected) => {
  expect(keepLineEnds(before, text)).toBe(expected);
});
