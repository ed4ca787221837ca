import { createStore } from 'zustand';
import { lookAgain } from '../../../core/lookAgain';
import { ProjectFolderMissingError } from '../../../projects/model/files/projectFolder';
import { autosavePlanningDocuments, mergeDocumentsById } from '../../documents/planningDocuments';
import type { PlanDocumentStreamEvent, PlanningDocument } from '../planningAgent';
import { earlierVersionKeys, readNewVersions, versionKeys } from './newVersions';
import { OncePerFrame } from './oncePerFrame';
import type { ConversationParts } from './planningChat';

interface ShownDocuments {
  /** As the service has them. */
  served: readonly PlanningDocument[];
  /** As the agent has written them in this turn. */
  live: readonly PlanningDocument[];
  /** More of its text is on its way. */
  writtenId: string | null;
  /** Grows with each document that is begun. */
  revision: number;
  saveError: Error | null;
  /** Grows with each time that the project has got some. */
  saves: number;
}

/** The documents of a conversation. What a turn brings of them is saved into the project. */
export class ConversationDocuments {
  readonly state = createStore<ShownDocuments>(() => ({
    served: [],
    live: [],
    writtenId: null,
    revision: 0,
    saveError: null,
    saves: 0,
  }));
  /** Versions that the project has had. null: where a turn wasn't seen from its start, their dates tell. */
  private known: ReadonlySet<string> | null = null;
  /** The last turn, as long as its versions aren't all in the project. */
  private unsaved: symbol | null = null;
  /** What the agent has begun to write in this turn. */
  private begun = new Set<string>();
  /** Grows whenever the agent begins or ends to write: a list that was asked for before knows nothing of it. */
  private generation = 0;
  private written: readonly PlanningDocument[] = [];
  private saving = Promise.resolve(true);
  private readonly drawing = new OncePerFrame(() => this.state.setState({ live: this.written }));

  constructor(private readonly parts: ConversationParts) {}

  async read(): Promise<readonly PlanningDocument[]> {
    const { generation } = this;
    const served = await this.parts.agent.listDocuments(this.parts.context);
    const { account, journal, context } = this.parts;
    const open = await journal.find(account.accountId, context).catch(() => undefined);
    this.known ??= earlierVersionKeys(served, open?.unsavedSince);
    if (generation !== this.generation) return served;
    this.state.setState({ served });
    const isWhole = this.countNew(served) >= (open?.awaitedVersions ?? 0);
    if (this.state.getState().writtenId === null && isWhole) this.dropWritten();
    if (!this.unsaved) this.know(served);
    return served;
  }

  beginTurn(isSeen: boolean): void {
    this.begun = new Set();
    this.unsaved = Symbol();
    if (!isSeen) this.known = null;
  }

  /** A turn has ended that may not have been followed. */
  missTurn(): void {
    if (!this.unsaved) this.beginTurn(false);
  }

  hear(event: PlanDocumentStreamEvent): void {
    if (event.type === 'started') {
      const { id, name, version = 0 } = event;
      const begun = { id, name, version, markdown: '', versions: [], updatedAt: new Date().toISOString() };
      this.generation += 1;
      if (!this.begun.has(id)) void this.awaitVersions((count) => count + 1);
      this.begun.add(id);
      this.written = [...this.written.filter((document) => document.id !== id), begun];
      this.state.setState(({ revision }) => ({ live: this.written, writtenId: id, revision: revision + 1 }));
      return;
    }
    const { id, markdown, name } = event;
    // It was begun before anybody listened here.
    if (!this.begun.has(id)) void this.awaitVersions((count) => Math.max(count, 1));
    this.begun.add(id);
    this.written = this.written.map((document) =>
      document.id === id
        ? { ...document, markdown: document.markdown + markdown, name: name ?? document.name }
        : document,
    );
    this.drawing.soon();
  }

  /** What the agent has begun in a turn that has failed needn't come. */
  endTurn(hasFailed = false): void {
    if (hasFailed) void this.awaitVersions(() => 0);
    this.generation += 1;
    this.state.setState({ writtenId: null });
  }

  /** Takes documents that came with an answer. They can't be read again. */
  take(given: readonly PlanningDocument[]): Promise<boolean> {
    this.dropWritten();
    this.state.setState(({ served, revision }) => ({
      served: mergeDocumentsById(served, given),
      revision: revision + 1,
    }));
    return this.inTurn(() => this.save(given));
  }

  /**
   * Puts into the project what the last turn has brought. Answers whether it has all of it. `isOver`: the agent writes no
   * more, and what the list lacks is waited for. `isMissed`: nobody has heard whether it brings any.
   */
  async saveNew({ isOver, isMissed }: { isOver: boolean; isMissed: boolean }): Promise<boolean> {
    const { unsaved } = this;
    let isWhole = true;
    let hasBrought = !isMissed;
    const save = () =>
      this.inTurn(async () => {
        isWhole = true;
        // The turn was saved meanwhile, or will be with the one that has begun since.
        if (!unsaved || this.unsaved !== unsaved) return;
        const listed = await this.read();
        const readMarkdown = (url: string) => this.parts.agent.readDocumentMarkdown(url);
        await this.save(await readNewVersions(listed, this.known ?? versionKeys(listed), readMarkdown));
        const added = this.countNew(listed);
        this.know(listed);
        const awaited = await this.awaitVersions((count) => Math.max(count - added, 0));
        hasBrought ||= added > 0;
        // What has come may be another computer's: only a list without anything new is the last.
        isWhole = awaited === 0 && added === 0 && hasBrought;
        if (isWhole && isOver && this.unsaved === unsaved) this.unsaved = null;
      });
    let isSaved = await save();
    // Should it be listed later still, it is saved with the next turn.
    if (!isWhole && isOver) {
      await lookAgain(async () => {
        isSaved = await save();
        return isSaved && isWhole;
      });
    }
    // What has begun since is still looked for, or will be.
    return isSaved && (this.unsaved === null || this.unsaved === unsaved);
  }

  private awaitVersions(count: (before: number) => number): Promise<number> {
    const { account, journal, context } = this.parts;
    return journal.awaitVersions(account.accountId, context, count);
  }

  private countNew(listed: readonly PlanningDocument[]): number {
    return [...versionKeys(listed)].filter((key) => !this.known?.has(key)).length;
  }

  private inTurn(save: () => Promise<void>): Promise<boolean> {
    this.saving = this.saving.then(save).then(
      () => {
        this.state.setState(({ saves }) => ({ saveError: null, saves: saves + 1 }));
        return true;
      },
      (error: Error) => {
        this.state.setState({ saveError: error });
        return false;
      },
    );
    return this.saving;
  }

  private async save(documents: readonly PlanningDocument[]): Promise<void> {
    const { projects, scopedFs, context } = this.parts;
    const project = await projects.getById(context.projectId);
    // The documents wait for the folder to come back.
    if (!project) throw new ProjectFolderMissingError();
    await autosavePlanningDocuments(scopedFs, project, documents);
  }

  private know(documents: readonly PlanningDocument[]): void {
    this.known = new Set([...(this.known ?? []), ...versionKeys(documents)]);
  }

  private dropWritten(): void {
    this.drawing.cancel();
    this.written = [];
    this.state.setState({ live: [] });
  }
}
