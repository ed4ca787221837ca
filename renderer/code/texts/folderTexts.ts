// The open texts of a code folder, in the order of their tabs: opens, saves, moves and closes them, and keeps those without
// edits in step with their files. What people type stays theirs: it leaves only when they close or discard it.
import { createStore } from 'zustand';
import { readOrAsk, type UnreadAnswer } from '../../core/unsavedCopy';
import { codeFilePath, relativeCodePath } from '../model/codePaths';
import type { CodeWorkspaceState } from '../model/codeWorkspaceState';
import type { ExplorerNode } from '../model/explorerNode';
import { isFileDirty, type OpenFile, type TextPlace } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import type { SourceFile } from '../services/readSourceFile';
import { failedSave } from './failedSave';
import type { KeptTexts } from './keptTexts';
import { keepLineEnds } from './lineEnds';
import { mergeTexts } from './mergeTexts';
import { OpenText } from './openText';
import { isWrittenByEngine } from './writtenByEngine';

const CHANGED_ELSEWHERE = 'another program has changed this file since it was opened.';
const CHANGED_WHILE_SAVING = 'The file changed while saving. Save the latest edits before continuing.';
/** Debounces the screen around the editor: it follows when the typing rests. */
const REST_MS = 200;

type OpenTabs = Pick<CodeWorkspaceState, 'openFileIds' | 'activeFileId'>;
type NamedFile = Pick<ExplorerNode, 'id' | 'name'>;

type ReadFile = SourceFile & Pick<OpenFile, 'previewSrc'>;

/** Where the texts lie. */
export interface TextFiles {
  read(file: NamedFile): Promise<ReadFile>;
  write(id: string, text: string): Promise<void>;
  exists(id: string): Promise<boolean>;
  /** Changes as soon as the file may hold another text. */
  stateOf(id: string): Promise<string>;
}

interface Parts {
  files: TextFiles;
  kept: KeptTexts;
  /** Asked when another program has changed the file that is about to be saved. */
  mayOverwrite(file: OpenFile): Promise<boolean>;
  /** Asked when unsaved texts of the last run can't be read. Fails when there is nobody to answer. */
  askAboutUnread(error: unknown): Promise<UnreadAnswer>;
  onSaved(id: string): void;
}

interface TextsState {
  /** Another list whenever one of them has to be drawn anew. */
  files: readonly OpenText[];
  activeId: string | null;
  /** Those whose file is gone. */
  missing: ReadonlySet<string>;
  /** Some of what the last run has left unsaved is damaged, and people haven't read of it yet. */
  isIncomplete: boolean;
}

export class FolderTexts implements OpenTexts {
  readonly state = createStore<TextsState>(() => ({
    files: [],
    activeId: null,
    missing: new Set(),
    isIncomplete: false,
  }));
  /** What each file held when it was last read, and how it stood on the disk then. */
  private readonly lastRead = new WeakMap<OpenText, { state: string; text: string }>();
  private readonly saving = new Map<OpenText, Promise<string | undefined>>();
  /** The texts that the screen shows as unsaved. */
  private readonly shownDirty = new WeakSet<OpenText>();
  private resting: ReturnType<typeof setTimeout> | undefined;
  private changing: Promise<unknown> = Promise.resolve();
  private looks = 0;
  private left: Promise<void> | undefined;

  constructor(private readonly parts: Parts) {}

  all(): readonly OpenText[] {
    return this.state.getState().files;
  }

  unsaved(): OpenText[] {
    return this.all().filter(isFileDirty);
  }

  find(id: string): OpenText | undefined {
    return this.all().find((file) => file.id === id);
  }

  /** The text of a file, or all that lie in a folder. */
  at(path: string): OpenText[] {
    return this.all().filter(({ id }) => id === path || relativeCodePath(path, id) !== null);
  }

  /** What people have in a file, also when it isn't open. */
  async read(file: NamedFile): Promise<string> {
    const open = this.find(file.id);
    return open && isFileDirty(open) ? open.content : (await this.parts.files.read(file)).text;
  }

  activate(activeId: string | null): void {
    this.state.setState({ activeId });
  }

  /** Shows the file in the editor, and there the place if one is given. Fails when it can't be read. */
  async open(file: NamedFile, place?: TextPlace): Promise<void> {
    const before = this.state.getState().activeId;
    this.activate(file.id);
    try {
      await this.resumeLeft();
      if (!this.find(file.id)) this.add(await this.readText(file));
    } catch (error) {
      if (this.state.getState().activeId === file.id) this.activate(before);
      throw error;
    }
    if (place) this.find(file.id)?.goTo(place);
  }

  /** A new text whose file isn't there yet. */
  begin(file: NamedFile, content: string): void {
    const text = this.textOf({ ...file, savedContent: '' });
    text.change(content);
    this.add(text);
    this.activate(file.id);
  }

  /**
   * Opens the texts of the last visit, in the order that their tabs had. `files` are those that are still there. What has
   * been opened or typed meanwhile stays.
   */
  async restore(files: readonly NamedFile[], { openFileIds, activeFileId }: OpenTabs): Promise<void> {
    await this.resumeLeft();
    const read = files.map((file) => (this.find(file.id) ? null : this.readText(file).catch(() => null)));
    const texts = (await Promise.all(read)).flatMap((text) => (text && !this.find(text.id) ? text : []));
    const placeOf = ({ id }: OpenText) => (openFileIds.includes(id) ? openFileIds.indexOf(id) : openFileIds.length);
    const all = [...this.all(), ...texts].sort((a, b) => placeOf(a) - placeOf(b));
    const active = all.find(({ id }) => id === activeFileId) ?? all.at(-1);
    this.show(all, this.state.getState().activeId ?? active?.id ?? null);
  }

  dismissIncomplete(): void {
    this.state.setState({ isIncomplete: false });
  }

  reorder(ids: readonly string[]): void {
    this.show([...this.all()].sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id)));
  }

  change(id: string, content: string): void {
    this.find(id)?.change(content);
    this.show();
  }

  /** Back to what the file holds. */
  discard(id: string): void {
    const text = this.find(id);
    if (text && isFileDirty(text)) this.change(id, text.savedContent);
  }

  discardAll(): void {
    for (const { id } of this.unsaved()) this.discard(id);
  }

  /** The same for people who leave. Without the folder the edits are kept on the disk, and come back with the next visit. */
  async discardIn(isFolderThere: Promise<boolean>): Promise<void> {
    const { kept } = this.parts;
    const ids = this.unsaved().map(({ id }) => id);
    kept.leave();
    this.discardAll();
    if (await isFolderThere) return kept.follow();
    this.close(ids);
    this.left = undefined;
  }

  close(ids: readonly string[]): void {
    const closed = this.all().filter(({ id }) => ids.includes(id));
    if (closed.length === 0) return;
    const rest = this.all().filter((text) => !closed.includes(text));
    const { activeId } = this.state.getState();
    const isActive = closed.some(({ id }) => id === activeId);
    this.show(rest, isActive ? (rest.at(-1)?.id ?? null) : activeId);
    for (const text of closed) text.leaveEditor();
  }

  /** Two saves of one text run one after the other. */
  save(id: string): Promise<string | undefined> {
    const text = this.find(id);
    if (!text) return Promise.resolve(undefined);
    const write = () => this.write(text);
    const saving = Promise.allSettled([this.changing, this.saving.get(text)]).then(write);
    this.saving.set(text, saving);
    const forget = () => {
      if (this.saving.get(text) === saving) this.saving.delete(text);
    };
    saving.then(forget, forget);
    return saving;
  }

  async saveAll(): Promise<void> {
    for (const text of this.unsaved()) {
      const written = await this.save(text.id).catch(failedSave(text));
      if (written !== undefined && text.content !== written) throw new Error(CHANGED_WHILE_SAVING);
    }
    // The first ones may have been edited while the others were written.
    if (this.unsaved().length > 0) throw new Error(CHANGED_WHILE_SAVING);
  }

  /**
   * Moves, removes or patches files while no text is saved: a concurrent save would bring the old name back, or be lost
   * under the patch.
   */
  whileNothingIsWritten<T>(change: () => Promise<T>): Promise<T> {
    const changing = Promise.allSettled([this.changing, ...this.saving.values()]).then(change);
    this.changing = changing;
    return changing;
  }

  fileWritten(id: string, text: string | undefined): void {
    const open = this.find(id);
    if (!open) return;
    const isDirty = isFileDirty(open);
    if (isDirty && open.savedContent === text) return;
    if (text === undefined) {
      if (!isDirty) this.close([id]);
      return;
    }
    const content = isDirty ? mergeTexts(open.savedContent, text, open.content) : text;
    // The next save finds another text in the file, and asks.
    if (content === null) return;
    open.fileHolds(text);
    open.change(keepLineEnds(isDirty ? open.content : text, content));
    this.show();
  }

  /** A file or folder has another place: so have the texts in it, also those that no tree knows. */
  follow(before: Pick<ExplorerNode, 'id'>, after: NamedFile): void {
    let { activeId } = this.state.getState();
    for (const text of this.at(before.id)) {
      const { id } = text;
      const below = relativeCodePath(before.id, id);
      const place = below === null ? after : { id: codeFilePath(after.id, below), name: text.name };
      // A stale tab, of another file that was there before. Its edits are never given up.
      const other = place.id === id ? undefined : this.find(place.id);
      if (other && isFileDirty(other)) {
        if (!isFileDirty(text)) this.close([id]);
        continue;
      }
      if (other) this.close([other.id]);
      text.moveTo(place.id, place.name);
      if (activeId === id) activeId = place.id;
    }
    this.show(this.all(), activeId);
  }

  /** Texts without edits follow their files, whoever has changed them. */
  async lookAtFiles(): Promise<void> {
    this.looks += 1;
    const look = this.looks;
    const missing = new Set<string>();
    for (const text of this.all()) {
      const { revision, id } = text;
      if (!(await this.parts.files.exists(id))) {
        missing.add(id);
        continue;
      }
      // While a text is being saved, its file is stale.
      if (isFileDirty(text) || this.saving.has(text)) continue;
      // A file that can't be read doesn't stop the look at the others.
      const now = await this.readIfChanged(text).catch(() => null);
      if (look !== this.looks) return;
      if (!now || text.revision !== revision) continue;
      text.previewSrc = now.previewSrc;
      if (now.text === text.content && now.readonlyReason === text.readonlyReason) continue;
      text.follow(now.text, now.readonlyReason);
    }
    if (look !== this.looks) return;
    this.show();
    this.state.setState({ missing });
  }

  /** Gives the text that was written; nothing when there was nothing to save. */
  private async write(text: OpenText): Promise<string | undefined> {
    const { files, mayOverwrite, onSaved } = this.parts;
    if (text.readonlyReason || text.previewSrc !== undefined) return undefined;
    const isThere = await files.exists(text.id);
    // A file that is gone comes back from its text.
    if (isThere && !isFileDirty(text)) return undefined;
    const now = isThere ? await this.readIfChanged(text) : null;
    const isKnown = (now: string) =>
      now === text.savedContent || now === text.content || isWrittenByEngine(text.name, text.savedContent, now);
    const isForeign = now && (now.readonlyReason || !isKnown(now.text));
    if (isForeign && !(await mayOverwrite(text))) throw new Error(CHANGED_ELSEWHERE);
    const written = text.content;
    await files.write(text.id, written);
    text.fileHolds(written);
    this.show();
    onSaved(text.id);
    return written;
  }

  /** Restores the unsaved texts of the last run, once, before any file is opened. */
  private resumeLeft(): Promise<void> {
    const { kept, askAboutUnread } = this.parts;
    const resume = async () => {
      const left = await readOrAsk(kept, askAboutUnread);
      for (const { content, ...file } of left?.texts ?? []) {
        const saved = await this.readText(file).catch(() => null);
        const text = saved?.content === content ? saved : this.textOf(file);
        // The application may have ended after the save, but before the copy was updated.
        if (text !== saved) text.change(content);
        this.add(text);
      }
      if (left && !left.isWhole) this.state.setState({ isIncomplete: true });
      kept.follow();
    };
    this.left ??= resume().catch((error: unknown) => {
      this.left = undefined;
      throw error;
    });
    return this.left;
  }

  private async readText({ id, name }: NamedFile): Promise<OpenText> {
    const { files } = this.parts;
    const state = await files.stateOf(id);
    const { text, ...more } = await files.read({ id, name });
    const open = this.textOf({ id, name, savedContent: text, ...more });
    this.lastRead.set(open, { state, text });
    return open;
  }

  /** null when the file holds what is known of it. */
  private async readIfChanged(text: OpenText): Promise<ReadFile | null> {
    const { files } = this.parts;
    const last = this.lastRead.get(text);
    const state = await files.stateOf(text.id);
    if (last?.text === text.savedContent && last.state === state) return null;
    const now = await files.read(text);
    this.lastRead.set(text, { state, text: now.text });
    return now;
  }

  private textOf(file: Omit<OpenFile, 'content'>): OpenText {
    return new OpenText(file, (text) => this.edited(text));
  }

  private add(text: OpenText): void {
    // Somebody may have opened it meanwhile.
    if (!this.find(text.id)) this.show([...this.all(), text]);
  }

  /** Called for each key: renders at once only when the file becomes unsaved, else debounced. */
  private edited(text: OpenText): void {
    this.parts.kept.changed();
    clearTimeout(this.resting);
    if (this.shownDirty.has(text)) this.resting = setTimeout(() => this.show(), REST_MS);
    else this.show();
  }

  private show(files = this.all(), activeId = this.state.getState().activeId): void {
    clearTimeout(this.resting);
    for (const text of files) {
      if (isFileDirty(text)) this.shownDirty.add(text);
      else this.shownDirty.delete(text);
    }
    this.state.setState({ files: [...files], activeId });
    this.parts.kept.changed();
  }
}
