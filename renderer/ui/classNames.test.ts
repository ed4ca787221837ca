// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { classNames } from './classNames';

describe('classNames', () => {
  it.each([
    [['p-2', 'p-4'], 'p-4'],
    [['text-caption', 'text-danger'], 'text-caption text-danger'],
    [['text-h1', 'text-label'], 'text-label'],
    [['h-control', 'h-control-sm'], 'h-control-sm'],
    [['shadow-card', 'shadow-pop'], 'shadow-pop'],
    [['p-2', 'hover:p-4', 'md:p-6'], 'p-2 hover:p-4 md:p-6'],
    [['quorvel-panel', false, null, undefined, '', 0, ['a', ['b']], { c: true, d: false }], 'quorvel-panel a b c'],
  ])('%j gives "%s"', (parts, expected) => {
    expect(classNames(...parts)).toBe(expected);
  });
});
