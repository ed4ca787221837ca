import { beforeAll, expect, it, vi } from 'vitest';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { loadEditorComponent, type Monaco, type SourceEditor } from '../editor/loadEditor';
import { isFileDirty } from '../model/openFile';
import { folderOfTexts } from '../testing/folderOfTexts';
import type { FolderTexts } from './folderTexts';
import { keepLineEnds } from './lineEnds';
import { mergeTexts } from './mergeTexts';

vi.mock('../editor/monaco', async () => (await import('../testing/editorInNode')).editorInNode());
vi.mock('../editor/editorWorkers', () => ({ createEditorWorker: () => ({ postMessage() {}, terminate() {} }) }));

let monaco: Monaco;
let editor: SourceEditor;
beforeAll(async () => {
  monaco = await loadEditorComponent();
  const place = document.body.appendChild(document.createElement('div'));
  editor = monaco.editor.create(place, { model: null, editContext: false, minimap: { enabled: false } });
}, 60_000);

/** The same numbers for the same seed, so that a failure can be seen again. */
function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return Math.floor((state / 0x80000000) * below);
  };
}

const PIECES = ['a', 'speed', ' ', '\n', '\t', '한', '글', '😀', 'func x():\n\tpass\n', '{', '"'];

/** People at their editor, beside another program that works in the same folder. */
class Session {
  private readonly fs = new MemoryExplorerFileSystem('/game');
  private readonly store = memoryUnsavedWork();
  /** What has to be in each text, in each file, and what each text has to know of its file. */
  private readonly have = new Map<string, string>();
  private readonly disk = new Map<string, string>();
  private readonly known = new Map<string, string>();
  private texts = this.start();
  private leave = () => {};
  private made = 0;
  private mayOverwrite = true;
  /** People don't wait for the disk. */
  private meanwhile = () => {};

  constructor(readonly random: (below: number) => number) {
    const [read, write] = [this.fs.readBytes.bind(this.fs), this.fs.writeFile.bind(this.fs)];
    this.fs.readBytes = async (path) => {
      const bytes = await read(path);
      this.meanwhile();
      return bytes;
    };
    this.fs.writeFile = async (path, text) => {
      this.meanwhile();
      return write(path, text);
    };
  }

  /** Each with how often it happens. */
  private readonly steps: readonly [often: number, step: () => unknown][] = [
    [40, () => this.type()],
    [5, () => this.undo()],
    [8, () => this.save()],
    [5, () => this.saveAndType()],
    [6, () => this.changeFile()],
    [3, () => this.deleteFile()],
    [4, () => this.rename()],
    [4, () => this.patch()],
    [3, () => this.discard()],
    [8, () => this.goToTab()],
    [3, () => this.closeTab()],
    [4, () => this.openFile()],
    [2, () => this.leaveWorkbench()],
    [2, () => this.kill()],
  ];

  async step(): Promise<string> {
    const step = this.one(this.steps.flatMap(([often, step]) => Array.from({ length: often }, () => step)))!;
    await step();
    return String(step);
  }

  async check(): Promise<void> {
    const texts = this.texts.all();
    expect(new Map(texts.map(({ id, content }) => [id, content]))).toEqual(this.have);
    expect(new Map(texts.map(({ id, savedContent }) => [id, savedContent]))).toEqual(this.known);
    if (this.shown) expect(editor.getModel()?.getValue()).toBe(this.have.get(this.shown.id));
    const files = [...this.disk.keys()].map(async (id) => [id, await this.fs.readFile(id)] as const);
    expect(new Map(await Promise.all(files))).toEqual(this.disk);
  }

  private start(): FolderTexts {
    return folderOfTexts(this.fs, { store: this.store, mayOverwrite: async () => this.mayOverwrite });
  }

  private one<T>(list: Iterable<T>): T | undefined {
    const all = [...list];
    return all[this.random(all.length)];
  }

  private newText = () => Array.from({ length: this.random(12) }, () => this.one(PIECES)).join('');

  private get shown() {
    const { activeId } = this.texts.state.getState();
    return activeId === null ? undefined : this.texts.find(activeId);
  }

  /** As the screen does after each change. */
  private draw(): void {
    this.leave();
    this.leave = this.shown?.showIn(monaco, editor) ?? (() => {});
    if (!this.shown) editor.setModel(null);
  }

  private type(): void {
    const [model, text] = [editor.getModel(), this.shown];
    if (!model || !text) return;
    const before = this.have.get(text.id)!;
    const places = [0, 1].map(() => this.random(before.length + 1)).sort((a, b) => a - b) as [number, number];
    // Characters of two units stay whole, and most keys only add.
    const [start, end] = places.map((place) => (/[\udc00-\udfff]/.test(before[place] ?? '') ? place - 1 : place));
    const until = this.random(3) === 0 ? end! : start!;
    const added = this.one(PIECES)!;
    const range = monaco.Range.fromPositions(model.getPositionAt(start!), model.getPositionAt(until));
    editor.executeEdits('keyboard', [{ range, text: added }]);
    this.have.set(text.id, before.slice(0, start) + added + before.slice(until));
  }

  private undo(): void {
    const model = editor.getModel() as unknown as { undo(): void; redo(): void } | null;
    if (!model || !this.shown) return;
    if (this.random(3) === 0) model.redo();
    else model.undo();
    this.have.set(this.shown.id, editor.getValue());
  }

  private async save(): Promise<void> {
    const text = this.one(this.texts.all());
    if (!text) return;
    const { id, savedContent } = text;
    const [have, disk] = [this.have.get(id)!, this.disk.get(id)];
    const isForeign = have !== savedContent && disk !== undefined && disk !== savedContent && disk !== have;
    this.mayOverwrite = this.random(2) === 0;
    const saved = await this.texts.save(id).catch(() => null);
    expect(saved === null).toBe(isForeign && !this.mayOverwrite);
    if (typeof saved === 'string') this.wrote(id, have);
  }

  /** What is typed while a file is written stays unsaved. */
  private async saveAndType(): Promise<void> {
    const text = this.shown;
    if (!text || this.disk.get(text.id) !== text.savedContent) return;
    this.meanwhile = () => this.type();
    const saved = await this.texts.save(text.id);
    this.meanwhile = () => {};
    if (saved !== undefined) this.wrote(text.id, saved);
  }

  private wrote(id: string, content: string): void {
    this.disk.set(id, content);
    this.known.set(id, content);
  }

  private async changeFile(): Promise<void> {
    const id = this.one(this.disk.keys());
    if (!id) return;
    const content = this.newText();
    await this.fs.writeFile(id, content);
    this.disk.set(id, content);
    await this.look();
  }

  private async deleteFile(): Promise<void> {
    const id = this.one(this.disk.keys());
    if (!id) return;
    await this.fs.delete(id);
    this.disk.delete(id);
    await this.look();
  }

  /** Texts without edits follow their files; one that is typed in while its file is read keeps what was typed. */
  private async look(): Promise<void> {
    const typedIn = this.random(3) === 0 ? this.shown : undefined;
    for (const text of this.texts.all()) {
      const content = this.disk.get(text.id);
      if (content === undefined || isFileDirty(text) || text === typedIn) continue;
      this.have.set(text.id, content);
      this.known.set(text.id, content);
    }
    if (typedIn) this.meanwhile = () => this.type();
    await this.texts.lookAtFiles();
    this.meanwhile = () => {};
  }

  private async rename(): Promise<void> {
    const id = this.one(this.disk.keys());
    if (!id) return;
    this.made += 1;
    const name = `${this.made}.gd`;
    const next = `/game/${name}`;
    await this.fs.renameEntry(id, next);
    this.texts.follow({ id }, { id: next, name });
    for (const map of [this.have, this.disk, this.known]) {
      const content = map.get(id);
      map.delete(id);
      if (content !== undefined) map.set(next, content);
    }
  }

  private async patch(): Promise<void> {
    const id = this.one(this.disk.keys());
    if (!id) return;
    const text = this.texts.find(id);
    const content = `# patched\n${this.disk.get(id)}`;
    await this.fs.writeFile(id, content);
    this.disk.set(id, content);
    const have = this.have.get(id)!;
    const merged = text && isFileDirty(text) ? mergeTexts(text.savedContent, content, have) : content;
    if (text && merged !== null) {
      this.have.set(id, isFileDirty(text) ? keepLineEnds(have, merged) : content);
      this.known.set(id, content);
    }
    this.texts.fileWritten(id, content);
  }

  private discard(): void {
    const text = this.one(this.texts.all());
    if (!text) return;
    this.texts.discard(text.id);
    this.have.set(text.id, this.known.get(text.id)!);
  }

  private goToTab(): void {
    this.texts.activate(this.one(this.texts.all())?.id ?? null);
    this.draw();
  }

  private closeTab(): void {
    const text = this.one(this.texts.all());
    if (!text) return;
    this.texts.close([text.id]);
    this.have.delete(text.id);
    this.known.delete(text.id);
    this.draw();
  }

  private async openFile(): Promise<void> {
    this.made += 1;
    const id = this.random(3) > 0 ? this.one(this.disk.keys()) : undefined;
    const file = { id: id ?? `/game/${this.made}.gd`, name: 'x.gd' };
    if (!id) {
      await this.fs.writeFile(file.id, '');
      this.disk.set(file.id, '');
    }
    await this.texts.open(file);
    if (!this.have.has(file.id)) {
      this.have.set(file.id, this.disk.get(file.id)!);
      this.known.set(file.id, this.disk.get(file.id)!);
    }
    this.draw();
  }

  private leaveWorkbench(): void {
    this.leave();
    for (const text of this.texts.all()) text.leaveEditor();
    this.draw();
  }

  /** A second after the last key. Only what nobody had changed may be gone with its file. */
  private async kill(): Promise<void> {
    await vi.advanceTimersByTimeAsync(1000);
    const before = this.texts;
    const clean = before.all().filter((text) => !isFileDirty(text));
    for (const text of before.all()) text.leaveEditor();
    this.texts = this.start();
    const files = before.all().filter(({ id }) => this.disk.has(id));
    await this.texts.restore(files, { openFileIds: [], activeFileId: null });
    for (const { id } of before.all()) {
      const content = this.disk.get(id);
      const isClean = clean.some((text) => text.id === id) || this.have.get(id) === content;
      for (const map of isClean ? [this.have, this.known] : []) {
        if (content === undefined) map.delete(id);
        else map.set(id, content);
      }
    }
    this.draw();
  }
}

it.each([1, 2, 3, 4])('never loses a key, whatever happens to the files (%i)', { timeout: 120_000 }, async (seed) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const session = new Session(randomNumbers(seed));
  const done: string[] = [];
  try {
    for (let step = 0; step < 1500; step += 1) {
      done.push(await session.step());
      await session.check();
    }
  } catch (error) {
    throw new Error(`After ${done.length} steps, the last ones ${done.slice(-8).join(', ')}`, { cause: error });
  } finally {
    vi.useRealTimers();
  }
});
