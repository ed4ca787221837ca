// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { CodeQuery } from '../../agents/codeAgent/codeQueries';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { OpenFile } from '../model/openFile';
import { AgentSources } from './agentSources';

async function openFolder(unsaved: Record<string, string> = {}) {
  const fs = new MemoryExplorerFileSystem('/game');
  const texts = {
    'a.gd': 'var one\nvar two\n',
    'art/hero.png': 'picture',
    '1/2/3/4/5/6/7/deep.gd': 'var deep\n',
    '.godot/cache.gd': 'var hidden\n',
    'quorvel.project.json': '{}',
  };
  for (const [path, text] of Object.entries(texts)) await fs.writeFile(`/game/${path}`, text);
  const find = (id: string): OpenFile | undefined => {
    const content = unsaved[id];
    return content === undefined ? undefined : { id, name: '', content, savedContent: '' };
  };
  return { fs, sources: new AgentSources({ rootPath: '/game', fs, texts: { find }, given: { add: vi.fn() } }) };
}

const query = (path: string, more: Partial<CodeQuery> = {}): CodeQuery => ({ queryId: path, path, ...more });

it('finds files wherever they lie, and what is typed in them', async () => {
  const { sources } = await openFolder({ '/game/a.gd': 'var typed\n', '/game/new.gd': 'var new\n' });
  const excerpt = (path: string) => query(path, { query: 'var', maxResults: 1, delivery: 'excerpt' });
  const paths = ['./a.gd', 'new.gd', '1/2/3/4/5/6/7/deep.gd', 'gone.gd', 'art'];
  const withheld = ['.godot/cache.gd', 'quorvel.project.json', '../game/a.gd', '/game/a.gd'];
  const results = await sources.resolveQueries([...paths, ...withheld].map(excerpt));
  expect(results.flatMap(({ matches }) => matches)).toMatchObject([
    { path: 'a.gd', content: 'var typed' },
    { path: 'new.gd', content: 'var new' },
    { path: '1/2/3/4/5/6/7/deep.gd', content: 'var deep' },
  ]);
});

it('delivers whole files once, and pictures as what they are', async () => {
  const { sources } = await openFolder();
  const deliver = vi.fn(async (file: File) => ({ attachmentId: `${file.name} ${file.type}` }));
  const whole = query('a.gd', { delivery: 'file' });
  const results = await sources.resolveQueries([whole, whole, query('art/hero.png')], deliver);
  expect(results.map(({ matches }) => matches[0])).toMatchObject([
    { type: 'file', attachmentId: 'a.gd text/plain', sizeBytes: 16 },
    { type: 'file', attachmentId: 'a.gd text/plain' },
    { type: 'file', attachmentId: 'hero.png image/png' },
  ]);
  expect(deliver).toHaveBeenCalledTimes(2);
  expect(await sources.resolveReference({ path: 'art/hero.png', startLine: 1, endLine: 2 })).toBeNull();
  expect(await sources.resolveReference({ path: 'a.gd', startLine: 2, endLine: 2 })).toMatchObject({
    content: 'var two',
  });
});

it('fails when a file can’t be read: the agent would take it for missing', async () => {
  const { fs, sources } = await openFolder();
  vi.spyOn(fs as ExplorerFileSystem, 'readFiles').mockResolvedValue([null]);
  fs.readBytes = () => Promise.reject(new Error('EACCES'));
  await expect(sources.resolveQueries([query('a.gd', { query: 'one' })])).rejects.toThrow('EACCES');
});

it.each([
  ['EUC-KR', [0xc7, 0xd1, 0xb1, 0xdb], 'var one'],
  ['Shift-JIS', [0x93, 0xfa, 0x96, 0x7b], 'var one'],
  ['Windows-1252', [0xe9], 'var one'],
  ['UTF-16', null, undefined],
])('gives the agent no letters that are lost: a text in %s goes as the file that it is', async (_, word, readable) => {
  const { fs, sources } = await openFolder();
  const bytes = word
    ? new Uint8Array([...Buffer.from('var one\n# '), ...word, 10])
    : new Uint8Array([0xff, 0xfe, ...Buffer.from('var one\nvar two\n', 'utf16le')]);
  fs.readFiles = async () => [bytes];
  const sent: File[] = [];
  const deliver = async (file: File) => ({ attachmentId: `${sent.push(file)}` });
  const asked = [query('a.gd'), query('a.gd', { startLine: 1, endLine: 1 }), query('a.gd', { startLine: 2 })];
  const [, first, second] = await sources.resolveQueries(asked, deliver);
  expect(new Uint8Array(await sent[0]!.arrayBuffer())).toEqual(bytes);
  expect(first?.matches.map((match) => 'content' in match && match.content)).toEqual(readable ? [readable] : []);
  expect(second?.matches).toEqual([]);
});
