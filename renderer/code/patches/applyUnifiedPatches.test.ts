// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { applyUnifiedPatches, type ProposedChange } from './applyUnifiedPatches';
import { UnifiedPatchError } from './unifiedPatchError';
import { buildWholeFileDiff } from './wholeFileDiff';

const diff = (path: string, ...lines: string[]) => `${[`--- a/${path}`, `+++ b/${path}`, ...lines].join('\n')}\n`;
const modify = (path: string, unifiedDiff: string): ProposedChange => ({ path, operation: 'modify', unifiedDiff });
/** What a diff makes of the file "a.gd". */
const patched = (content: string, ...lines: string[]) =>
  applyUnifiedPatches([modify('a.gd', diff('a.gd', ...lines))], [{ path: 'a.gd', content }])[0]?.content;
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `${index + 1}\n`).join('');

function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return Math.floor((state / 0x80000000) * below);
  };
}

/** A line with what becomes of it: `old` and `now` are the same, or one of them is missing. */
type Step = { old?: string; now?: string };

/** Writes the steps as hunks, with up to `context` lines around each change. */
function hunksOf(steps: readonly Step[], context: number): string[] {
  const isShown = (index: number) =>
    steps.slice(Math.max(0, index - context), index + context + 1).some(({ old, now }) => old !== now);
  const hunks: string[] = [];
  let body: string[] = [];
  const [seen, start] = [
    { old: 0, now: 0 },
    { old: 0, now: 0 },
  ];
  const close = () => {
    if (body.length === 0) return;
    const range = (side: 'old' | 'now') => {
      const count = seen[side] - start[side];
      return `${start[side] + (count > 0 ? 1 : 0)},${count}`;
    };
    hunks.push(`@@ -${range('old')} +${range('now')} @@ func somewhere():`, ...body);
    body = [];
  };
  for (const [index, { old, now }] of steps.entries()) {
    if (!isShown(index)) close();
    else {
      if (body.length === 0) Object.assign(start, seen);
      body.push(old === now ? ` ${old}` : old === undefined ? `+${now}` : `-${old}`);
    }
    if (old !== undefined) seen.old += 1;
    if (now !== undefined) seen.now += 1;
  }
  close();
  return hunks;
}

describe('diffs of generated files', () => {
  const cases = Array.from({ length: 400 }, (_, seed) => {
    const random = randomNumbers(seed + 1);
    // Few different lines make files in which most places look alike.
    const newLine = () => ['', '}', '\tpass', '--- a', '+1', `line ${random(1000)}`, '한글 🎮'][random(7)] as string;
    const steps: Step[] = Array.from({ length: random(60) }, () => {
      const line = newLine();
      return [{ old: line }, { now: line }][random(12)] ?? { old: line, now: line };
    });
    const text = (side: keyof Step) => steps.flatMap((step) => step[side] ?? []).map((line) => `${line}\n`);
    return { steps, context: random(4), oldText: text('old').join(''), newText: text('now').join('') };
  }).filter(({ oldText, newText }) => oldText !== newText);

  it('gives the text that the diff was made from', () => {
    expect(cases.length).toBeGreaterThan(300);
    for (const { steps, context, oldText, newText } of cases) {
      const hunks = hunksOf(steps, context);
      expect(patched(oldText, ...hunks)).toBe(newText);
      const fromWindows = oldText.replace(/(?<=[^\n])\n$/, '').replaceAll('\n', '\r\n');
      expect(patched(fromWindows, ...hunks)).toBe(newText);
      expect(patched(`\uFEFF${oldText}`, ...hunks)).toBe(newText && `\uFEFF${newText}`);
    }
  });

  it('finds lines that have moved', () => {
    const above = 'func added_since():\n\treturn 7\n';
    // An empty file has no lines to find.
    const moved = cases.filter(({ oldText }) => oldText !== '');
    const lost = moved.filter(({ steps, oldText, newText }) => {
      try {
        expect(patched(above + oldText, ...hunksOf(steps, 3))).toBe(above + newText);
        return false;
      } catch (error) {
        // Where all lines look alike, nobody can tell.
        expect(String(error)).toBe('UnifiedPatchError: Patch context is ambiguous while applying a.gd.');
        return true;
      }
    });
    expect(lost.length).toBeLessThan(moved.length / 20);
  });

  it('replaces whole files, whatever their line ends', () => {
    for (const { oldText, newText } of cases) {
      for (const [before, after] of [
        [oldText, newText],
        [oldText.replaceAll('\n', '\r\n'), newText.slice(0, -1)],
        [oldText.slice(0, -1), newText],
        ['', newText],
      ] as const) {
        const change = modify('a/b.gd', buildWholeFileDiff('a/b.gd', before, after));
        expect(applyUnifiedPatches([change], [{ path: 'a/b.gd', content: before }])[0]?.content).toBe(after);
      }
    }
  });
});

it('goes by its lines, then by its numbers', () => {
  const change = ['@@ -10 +10 @@', '-14', '+new'];
  expect(patched(numbered(20), ...change)).toBe(numbered(20).replace('14', 'new'));
  expect(patched(`${numbered(9)}14\n${numbered(20)}`, ...change)).toBe(`${numbered(9)}new\n${numbered(20)}`);
  expect(() => patched(numbered(20) + numbered(20), ...change)).toThrow('Patch context is ambiguous');

  expect(patched(numbered(6), '@@ -5,0 +6 @@', '+new')).toBe('1\n2\n3\n4\n5\nnew\n6\n');
  expect(patched(numbered(2), '@@ -0,0 +1 @@', '+new')).toBe('new\n1\n2\n');
  expect(patched(numbered(2), '@@ -2,0 +3 @@', '+new')).toBe('1\n2\nnew\n');
});

it.each([
  ['as long as no marker stands after what is new', ['-1', '\\ No newline at end of file', '+one'], 'one\n'],
  ['unless a marker says so', ['-1', '+one', '\\ No newline at end of file'], 'one'],
])('ends the text with a line feed %s', (_, lines, expected) => {
  expect(patched('1', '@@ -1 +1 @@', ...lines)).toBe(expected);
});

describe('a list of changes', () => {
  const create = (path: string, text: string): ProposedChange => ({
    path,
    operation: 'create',
    unifiedDiff: buildWholeFileDiff(path, '', text).replace(`--- a/${path}`, '--- /dev/null'),
  });
  const remove = (path: string, text: string): ProposedChange => ({
    path,
    operation: 'delete',
    unifiedDiff: buildWholeFileDiff(path, text, '').replace(`+++ b/${path}`, '+++ /dev/null'),
  });

  it('renames files, and builds each change on those before', () => {
    const files = [{ path: 'old.gd', content: 'one\r\ntwo' }];
    const changes = [
      create('lib/new.gd', 'one\ntwo\n'),
      remove('old.gd', 'one\ntwo'),
      { ...modify('lib\\new.gd', diff('lib/new.gd\t2026-01-01', '@@ -1 +1 @@', '-one', '+1')), operation: 'update' },
      create('./old.gd', 'again'),
      modify('old.gd', diff('old.gd', '@@ -1 +1 @@', '-again', '+and again')),
    ];
    expect(applyUnifiedPatches(changes, files)).toEqual([
      { path: 'lib/new.gd', operation: 'create', content: 'one\ntwo\n' },
      { path: 'old.gd', operation: 'delete' },
      { path: 'lib/new.gd', operation: 'modify', content: '1\ntwo\n' },
      { path: './old.gd', operation: 'create', content: 'again' },
      { path: 'old.gd', operation: 'modify', content: 'and again\n' },
    ]);
    expect(files).toEqual([{ path: 'old.gd', content: 'one\r\ntwo' }]);
  });

  const ok = diff('a.gd', '@@ -1 +1 @@', '-1', '+one');
  it.each<[string, Partial<ProposedChange>]>([
    ...['', ' ', '.', './.', '/a.gd', 'C:/a.gd', 'c:\\a.gd'].map((path): [string, { path: string }] => [
      `Patch path is not project-relative: ${path}`,
      { path },
    ]),
    ...['../a.gd', 'src//a.gd', 'src/', 'a/..\\..\\b'].map((path): [string, { path: string }] => [
      `Patch path escapes the project: ${path}`,
      { path },
    ]),
    ['Patch path escapes the project: ../../b.gd', { unifiedDiff: ok.replaceAll('/a.gd', '/../../b.gd') }],
    ['Unsupported patch operation: rename', { operation: 'rename' }],
    ['Patch for a.gd is empty.', { unifiedDiff: ' \n' }],
    ['Patch for a.gd is empty.', { unifiedDiff: undefined }],
    ['Patch for a.gd is missing file headers.', { unifiedDiff: '@@ -1 +1 @@\n-1\n+one\n' }],
    ['Patch for a.gd is missing file headers.', { unifiedDiff: '--- a/a.gd\n@@ -1 +1 @@\n+++ b/a.gd\n' }],
    ['Patch for a.gd has no hunks.', { unifiedDiff: diff('a.gd') }],
    ['Patch for a.gd contains an invalid hunk line.', { unifiedDiff: diff('a.gd', '+one', '@@ -1 +1 @@') }],
    ['Patch for a.gd contains an invalid hunk line.', { unifiedDiff: diff('a.gd', '@@ -1,2 +1 @@', '-1', '') }],
    ['Hunk start is outside a.gd.', { unifiedDiff: diff('a.gd', '@@ -4,0 +5 @@', '+4') }],
    ['Hunk start is outside a.gd.', { unifiedDiff: diff('a.gd', '@@ -3 +3 @@', '-3', '+x', '@@ -1,0 +2 @@', '+4') }],
    ['Context mismatch while applying a.gd.', { unifiedDiff: diff('a.gd', '@@ -1 +1 @@', '-1 ', '+one') }],
    [
      'Context mismatch while applying a.gd.',
      { unifiedDiff: diff('a.gd', '@@ -3 +3 @@', '-3', '+x', '@@ -1 +1 @@', '-1', '+x') },
    ],
    ['Hunk line counts do not match a.gd.', { unifiedDiff: diff('a.gd', '@@ -1 +1 @@', '-1', '-2') }],
    ['Create header does not match a.gd.', { operation: 'create' }],
    ['Modify header does not match a.gd.', { unifiedDiff: diff('b.gd', '@@ -1 +1 @@', '-1', '+one') }],
    ['Delete header does not match a.gd.', { operation: 'delete' }],
    ['File already exists: a.gd.', create('a.gd', 'new')],
    ['File does not exist: b.gd.', modify('b.gd', ok.replaceAll('a.gd', 'b.gd'))],
    ['File does not exist: b.gd.', remove('b.gd', '1\n')],
    ['Delete patch does not remove the whole file: a.gd.', remove('a.gd', '1\n2\n')],
  ])('fails as a whole: %s', (message, fault) => {
    const changes = [create('before.gd', 'x'), { ...modify('a.gd', ok), ...fault }];
    const failure = new UnifiedPatchError(message);
    expect(() => applyUnifiedPatches(changes, [{ path: 'a.gd', content: numbered(3) }])).toThrow(failure);
    expect(failure).toMatchObject({ name: 'UnifiedPatchError', code: 'INVALID_UNIFIED_PATCH' });
  });
});
