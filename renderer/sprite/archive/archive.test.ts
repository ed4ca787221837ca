// @vitest-environment node
import '../testing/canvasInNode';
import { unzipSync, zipSync } from 'fflate';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { viewOf } from '../codec/pngChunks';
import { nudgeSelectionOrFrames } from '../commands/editingCommands';
import { liftSelection } from '../commands/floatingSelection';
import { contextOf, createCanvas, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { createSpriteFrame, type SpriteProject } from '../document/spriteProject';
import { type DownloadedFile, SpriteEditorHostOptions } from '../state/hostOptions';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { loadProjectFile, saveProjectFile } from './projectArchive';
import { parseStoredProject } from './storedProject';
import { readStoredZip, StoredZipWriter } from './storedZip';

const text = (content: string) => new TextEncoder().encode(content);
const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

describe('zip files', () => {
  it('are read by other programs, with names in any language', async () => {
    const zip = new StoredZipWriter();
    zip.addText('걷기/왼쪽.txt', 'left');
    zip.add('empty', new ArrayBuffer(0));
    const file = await bytesOf(zip.toBlob());
    // Each entry with such a name says in both places that it is UTF-8; the others have no flags.
    const second = 30 + 17 + 4;
    const directory = second + 30 + 5;
    const flags = [6, second + 6, directory + 8, directory + 46 + 17 + 8].map((at) => viewOf(file).getUint16(at, true));
    expect(flags).toEqual([0x800, 0, 0x800, 0]);
    const entries = Object.entries(unzipSync(file)).map(([name, data]) => [name, new TextDecoder().decode(data)]);
    expect(entries).toEqual([
      ['걷기/왼쪽.txt', 'left'],
      ['empty', ''],
    ]);
    expect(file.length).toBe(2 * (30 + 46) + 2 * (17 + 5) + 4 + 22);
    expect((await bytesOf(new StoredZipWriter().toBlob())).length).toBe(22);
  });

  it('hold no more entries than they can count', () => {
    const zip = new StoredZipWriter();
    for (let count = 0; count < 65_535; count += 1) zip.addText('a', '');
    expect(() => zip.addText('a', '')).toThrow('more than one zip file can hold');
  });

  it('of other programs are read as long as nothing is compressed', () => {
    const file = zipSync({ 'a/b.txt': text('one'), c: text('two') }, { level: 0, comment: 'x' });
    const withComment = Uint8Array.of(...file, ...text('a comment behind the end'));
    for (const bytes of [file, withComment]) {
      expect([...readStoredZip(bytes)].map(([name, data]) => [name, new TextDecoder().decode(data)])).toEqual([
        ['a/b.txt', 'one'],
        ['c', 'two'],
      ]);
    }
  });
});

describe('project files', () => {
  const saved: DownloadedFile[] = [];
  beforeEach(() => {
    resetSpriteEditor();
    saved.length = 0;
    SpriteEditorHostOptions.downloadSink = (files) => saved.push(...files);
  });
  afterEach(() => {
    SpriteEditorHostOptions.downloadSink = null;
  });

  /** Three frames, the second without a bitmap; one id begins another. */
  function openAnimation(): SpriteProject {
    SpriteEditorStore.getState().newBlankProject(16, 16);
    const { project } = SpriteEditorStore.getState();
    if (!project) throw new Error('There is no project.');
    const frames = ['frm_1', 'frm_12', 'frm_123'].map((id) => ({ ...createSpriteFrame(80), id }));
    for (const [index, { id }] of frames.entries()) {
      if (index === 1) continue;
      const canvas = createCanvas(16, 16);
      contextOf(canvas).fillStyle = `rgb(${index * 90}, 20, 30)`;
      contextOf(canvas).fillRect(index, 2, 3, 4);
      FrameBitmapStore.set(id, canvas);
    }
    const open = { ...project, name: 'walk', frames };
    SpriteEditorStore.setState({ project: open });
    return open;
  }

  const pixels = (canvas = createCanvas(16, 16)) => readPixels(canvas).data;

  it('bring back the document and each frame’s own picture', async () => {
    const project = openAnimation();
    SpriteEditorStore.getState().setSelection({ rect: { x: 0, y: 2, w: 2, h: 2 } });
    liftSelection();
    nudgeSelectionOrFrames(9.6, 7);
    await saveProjectFile(project);
    // What was being moved lies in its frame, and can be taken back.
    expect(SpriteEditorStore.getState().selection.floating).toBeNull();
    const painted = FrameBitmapStore.get('frm_1');
    expect(pixels(painted)[(9 * 16 + 10) * 4 + 3]).toBe(255);

    const file = saved[0]?.content ?? new Blob();
    expect([saved.length, saved[0]?.name]).toEqual([1, 'walk.quorvel.zip']);
    expect(Object.keys(unzipSync(await bytesOf(file)))).toEqual([
      'project.json',
      'frames/0000_frm_1.png',
      'frames/0002_frm_123.png',
    ]);
    const opened = await loadProjectFile(file);
    expect(opened.project).toEqual(project);
    expect(pixels(opened.bitmaps.get('frm_1'))).toEqual(pixels(painted));
    expect(pixels(opened.bitmaps.get('frm_12'))).toEqual(pixels());
    expect(pixels(opened.bitmaps.get('frm_123'))).toEqual(pixels(FrameBitmapStore.get('frm_123')));
  });

  const archive = (change: (project: SpriteProject) => object, files: Record<string, Uint8Array> = {}) => {
    const document = text(JSON.stringify(change(openAnimation())));
    return new Blob([Uint8Array.from(zipSync({ 'project.json': document, ...files }, { level: 0 }))]);
  };

  it('of a later version open; frames last at least 10 ms', async () => {
    const file = archive((project) => ({
      ...project,
      schemaVersion: 2,
      frames: project.frames.map((frame) => ({ ...frame, durationMs: 0 })),
    }));
    const { project } = await loadProjectFile(file);
    expect(project.frames.map(({ durationMs }) => durationMs)).toEqual([10, 10, 10]);
  });

  it.each<[string, () => Blob, string]>([
    ['no archive', () => new Blob(['x'.repeat(100)]), 'Not a valid .quorvel.zip project file'],
    ['a short file', () => new Blob(['x']), 'Not a valid .quorvel.zip project file'],
    ['no document', () => new Blob([Uint8Array.from(zipSync({ a: text('') }, { level: 0 }))]), 'project.json missing'],
    [
      'a compressed entry that nobody needs',
      () =>
        new Blob([Uint8Array.from(zipSync({ 'project.json': [text('{}'), { level: 0 }], a: text('a'.repeat(99)) }))]),
      'Compressed project archives are not supported',
    ],
    [
      'a picture that is none',
      () => archive((project) => project, { 'frames/0000_frm_1.png': text('GIF') }),
      'Not a PNG',
    ],
    ['missing fields', () => archive(({ exportSettings, ...project }) => project), 'damaged: exportSettings'],
    ['no frames', () => archive((project) => ({ ...project, frames: [] })), 'has no frames'],
    [
      'a frame id twice',
      () => archive((project) => ({ ...project, frames: [project.frames[0], project.frames[0]] })),
      'damaged: frame ids',
    ],
    [
      'a frame id that leads elsewhere',
      () => archive((project) => ({ ...project, frames: [{ ...project.frames[0], id: '../x' }] })),
      'damaged: frame ids',
    ],
    ['half a pixel', () => archive((project) => ({ ...project, canvasWidth: 0.5 })), 'damaged: canvas size'],
    ['a huge canvas', () => archive((project) => ({ ...project, canvasWidth: 1e9 })), "don't fit into the editor"],
  ])('with %s are refused, and the open animation stays', async (_, makeFile, message) => {
    const file = makeFile();
    const project = openAnimation();
    const bitmap = FrameBitmapStore.get('frm_1');
    await expect(loadProjectFile(file)).rejects.toThrow(message);
    expect([SpriteEditorStore.getState().project, FrameBitmapStore.get('frm_1')]).toEqual([project, bitmap]);
  });

  it('may hold less than an editor that has grown: what it had open opens again', () => {
    const project = openAnimation();
    const frames = Array.from({ length: 40 }, (_, at) => ({ ...project.frames[0], id: `frm_${at}` }));
    const grown = parseStoredProject(JSON.stringify({ ...project, canvasWidth: 4096, canvasHeight: 4096, frames }));
    expect(grown.frames).toHaveLength(40);
  });

  it('that the host can’t keep fail', async () => {
    SpriteEditorHostOptions.downloadSink = () => Promise.reject(new Error('The disk is full'));
    await expect(saveProjectFile(openAnimation())).rejects.toThrow('The disk is full');
  });
});
