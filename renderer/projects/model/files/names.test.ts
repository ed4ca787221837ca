// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../../core/testing/faultyFileSystem';
import {
  encodedName,
  extensionFromUrl,
  fileNameFromUrl,
  resultFileName,
  safeFileName,
  safeFolderName,
  slugify,
  splitFileExtension,
} from './fileNames';
import { uniqueFilePaths, uniqueFolderPath, uniqueMirrorName } from './freeNames';
import { listFilesRecursively } from './listFilesRecursively';
import { joinPath, joinStorePath } from './paths';
import { projectPaths } from './projectPaths';
import { importJournalProject, unlinkJournalName, unlinkJournalProject } from './userDataFiles';

afterEach(() => vi.unstubAllEnvs());

it.each([
  [joinStorePath('C:\\Games\\', '.quorvel/', 'project.json'), 'C:\\Games\\.quorvel\\project.json'],
  [joinStorePath('C:\\Games', 'a/b'), 'C:\\Games\\a/b'],
  [joinStorePath('/home/u/', '', '//', '/a/'), '/home/u/a'],
  [joinPath('C:\\Games\\', 'sub/dir', ' x '), 'C:\\Games\\sub\\dir\\x'],
  [joinPath('/home/u', 'a//b'), '/home/u/a/b'],
  [joinPath('/', 'a'), '/a'],

  [safeFolderName('  My:Game?  '), 'MyGame'],
  [safeFolderName('..'), 'untitled'],
  [safeFolderName('.QUORVEL'), 'untitled'],
  [safeFolderName('quorvel.project.json. ', 'game-plan'), 'game-plan'],
  [safeFolderName('Con'), 'Con_'],
  [safeFolderName('Console'), 'Console'],
  [safeFileName('aux.png'), 'aux_.png'],
  [safeFileName('a/b#c'), 'a_b_c'],
  [safeFileName('..\\..\\x'), '.._.._x'],
  [safeFileName(' .. ', 'result'), 'result'],
  [safeFileName('  ', 'result'), 'result'],

  [safeFolderName(`${'영'.repeat(79)}. ${'웅'.repeat(20)}`), '영'.repeat(79)],
  [safeFileName(`${'영'.repeat(100)}.png`), `${'영'.repeat(78)}.png`],

  [splitFileExtension('.env').extension, ''],
  [splitFileExtension('pack.tar.gz').base, 'pack.tar'],
  [extensionFromUrl('https://x/a/Hero.PNG?size=2#top'), '.png'],
  [extensionFromUrl('files/hero.glb'), '.glb'],
  [extensionFromUrl('https://x/a.b/hero'), ''],
  [extensionFromUrl('https://['), ''],
  [fileNameFromUrl('https://x/a/hero%20one.png?x=1', 'file'), 'hero one.png'],
  [fileNameFromUrl('https://x/a/..%2F..%2Fhero.png', 'file'), '.._.._hero.png'],
  [fileNameFromUrl('https://x/a/%E0%A4', 'file'), 'file'],
  [fileNameFromUrl('https://x/a/', 'file'), 'file'],
  [slugify(' Hello, World! '), 'hello-world'],
  [slugify('영웅', 'model'), 'model'],
])('gives %j', (name, expected) => {
  expect(name).toBe(expected);
});

it("names results after this computer's clock", () => {
  vi.stubEnv('TZ', 'Asia/Seoul');
  const name = (index?: number) => resultFileName('image', '2026-06-18T14:20:00Z', '.png', index);
  expect([name(), name(1)]).toEqual(['image_2026-06-18_23-20-00.png', 'image_2026-06-18_23-20-00_2.png']);
});

it('finds a free name', async () => {
  const taken = ['/p/hero.png', '/p/hero (2).png', '/p/.env', '/p/Sky', 'Boss'];
  const exists = async (path: string) => taken.includes(path);
  const areTaken = async (paths: string[]) => paths.some((path) => taken.includes(path));
  expect(await uniqueFilePaths(areTaken, '/p', ['hero.png'])).toEqual(['/p/hero (3).png']);
  expect(await uniqueFilePaths(areTaken, '/p', ['.env'])).toEqual(['/p/.env (2)']);
  expect(await uniqueFilePaths(areTaken, '/p', ['../x'])).toEqual(['/p/.._x']);
  expect(await uniqueFilePaths(areTaken, '/p', ['Plan: "v1"?. '])).toEqual(['/p/Plan_ _v1__']);
  const together = await uniqueFilePaths(areTaken, '/p', ['hero.json', 'hero.png']);
  expect(together).toEqual(['/p/hero (3).json', '/p/hero (3).png']);
  expect(await uniqueFolderPath(exists, '/p/', 'Sky')).toBe('/p/Sky (2)');
  expect(await uniqueMirrorName('Boss', exists, 'Boss (2)')).toBe('Boss (2)');
  expect(await uniqueMirrorName('Boss', exists, 'Boss')).toBe('Boss');
  expect(await uniqueMirrorName('?', exists)).toBe('untitled');
});

it('keeps every record inside its folder, whatever its id', () => {
  expect(projectPaths.folder('/p', 'fld_1-a')).toBe('/p/.quorvel/folders/fld_1-a.json');
  expect(projectPaths.workChannel('/p', '../../x')).toBe('/p/.quorvel/workchannels/..%2F..%2Fx/channel.json');
  expect(projectPaths.plugin('/p', '..')).toBe('/p/.quorvel/plugins/%2E%2E');
  expect(decodeURIComponent(encodedName('.'))).toBe('.');
});

it('tells the journals in the user-data folder from other files', () => {
  expect(importJournalProject('quorvel.project-import-42.json')).toBe(42);
  expect(importJournalProject('quorvel.project-import-4x.json')).toBeNull();
  expect(importJournalProject('quorvel.project-import-42.json.tmp-1-1')).toBeNull();
  for (const id of ['prj_1', '../x']) expect(unlinkJournalProject(unlinkJournalName(id))).toBe(id);
  expect(unlinkJournalProject('quorvel.project-unlink-%.json')).toBe('%');
  expect(unlinkJournalProject('quorvel.project-unlink-.json')).toBeNull();
});

it('lists files down to the third folder', async () => {
  const disk = new FaultyFileSystem();
  for (const path of ['1.txt', 'a/2.txt', 'a/b/3.txt', 'a/b/c/4.txt', '.hidden', '.git/5.txt']) {
    await disk.writeTextFile(`/p/${path}`, 'text');
  }
  const files = await listFilesRecursively(disk, '/p');
  expect(files.map(({ path }) => path).sort()).toEqual(['/p/1.txt', '/p/a/2.txt', '/p/a/b/3.txt']);
  expect(files[0]).toEqual({ path: '/p/1.txt', name: '1.txt', size: 4 });
  expect(await listFilesRecursively(disk, '/nowhere')).toEqual([]);
});
