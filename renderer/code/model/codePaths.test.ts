// @vitest-environment node
import { expect, it } from 'vitest';
import { countDiagnosticsByFile, diagnosticCountsFor } from './codeDiagnostic';
import {
  assertExplorerEntryName,
  childPathOf,
  codeFilePath,
  isAbsoluteCodeRoot,
  pathBaseName,
  relativeCodePath,
} from './codePaths';
import { diagnosticKey, fileNameFromUri, toFileUri, uriToPath } from './fileUri';

it('knows the paths that lie on a disk', () => {
  const absolute = ['C:/x', 'd:\\x', '\\\\server\\x', '/home/x'];
  const others = ['//x', 'x/y', '~/x', '', 'C:x'];
  expect(absolute.filter(isAbsoluteCodeRoot)).toEqual(absolute);
  expect(others.filter(isAbsoluteCodeRoot)).toEqual([]);
});

it('takes names that every system takes', () => {
  const isRefused = (name: string) => {
    try {
      assertExplorerEntryName(name);
      return false;
    } catch (error) {
      return (error as Error).message === 'INVALID_NAME';
    }
  };
  const refused = ['', '.', '..', 'a:b', 'a?', 'a\tb', 'a.', 'a ', 'CON', 'com1.log', 'nul.txt', 'a/b', 'a\\b'];
  expect(refused.filter((name) => !isRefused(name))).toEqual([]);
  expect(['a.txt', 'com0', 'console', 'null.txt', '.gitignore', '...a', '한글.gd'].filter(isRefused)).toEqual([]);
});

it('joins and takes apart paths with their own separator', () => {
  expect(childPathOf('C:\\Game\\', 'a.gd')).toBe('C:\\Game\\a.gd');
  expect(childPathOf('/home/u', 'a.gd')).toBe('/home/u/a.gd');
  expect(codeFilePath('C:\\Game', 'scripts/a.gd')).toBe('C:\\Game\\scripts\\a.gd');
  expect([pathBaseName('/home/u/'), pathBaseName('/')]).toEqual(['u', '/']);
  expect(relativeCodePath('C:\\Game', 'C:\\Game\\scripts\\a.gd')).toBe('scripts/a.gd');
  expect(relativeCodePath('/home/u', '/home/user/a.gd')).toBeNull();
});

it('names one file the same, however a server writes its address', () => {
  expect(toFileUri('C:\\Game\\My Scripts\\a.gd')).toBe('file:///C:/Game/My%20Scripts/a.gd');
  expect(toFileUri('/home/u/a.gd')).toBe('file:///home/u/a.gd');
  expect(uriToPath('file:///C:/Game/My%20Scripts/a.gd')).toBe('C:/Game/My Scripts/a.gd');
  expect(fileNameFromUri('file:///C:/Game/100%.gd')).toBe('100%.gd');
  const same = ['file:///c%3A/Game%20%281%29/A.gd', 'C:\\Game (1)\\a.gd', toFileUri('C:/Game (1)/a.gd')];
  expect(new Set(same.map(diagnosticKey)).size).toBe(1);

  const problem = { fileName: 'a.gd', line: 1, column: 1, endLine: 1, endColumn: 2, message: 'no' };
  const counts = countDiagnosticsByFile([
    { ...problem, fileUri: same[0] ?? '', severity: 'error' },
    { ...problem, fileUri: same[2] ?? '', severity: 'warning' },
    { ...problem, fileUri: same[2] ?? '', severity: 'hint' },
  ]);
  expect(diagnosticCountsFor(counts, same[1] ?? '')).toEqual({ errors: 1, warnings: 1 });
});
