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
  /** Versions that were there before the turn; null: nobody has looked. */
  private known: ReadonlySet<string> | null = null;
  /**
   * A turn whose versions aren't all in the project yet. Nobody knows what was there before one that wasn't seen. `versions`:
   * so many are known once the list has all that was begun.
   */
  private unsaved: { isSeen: boolean; versions: number } | null = null;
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
    if (generation !== this.generation) return served;
    this.state.setState({ served });
    if (this.state.getState().writtenId === null && this.isWhole(served)) this.dropWritten();
    if (!this.unsaved) this.know(served);
    return served;
  }

  beginTurn(isSeen: boolean): void {
    this.begun = new Set();
    this.unsaved = { isSeen: isSeen && this.unsaved?.isSeen !== false, versions: this.awaited };
  }

  /** How many versions will be known; 0 unless the list may lack some. */
  get awaited(): number {
    return this.unsaved?.versions ?? 0;
  }

  /** A turn has ended that may not have been followed. */
  missTurn(): void {
    this.unsaved ??= { isSeen: false, versions: 0 };
  }

  hear(event: PlanDocumentStreamEvent): void {
    if (event.type === 'started') {
      const { id, name, version = 0 } = event;
      const begun = { id, name, version, markdown: '', versions: [], updatedAt: new Date().toISOString() };
      this.generation += 1;
      if (!this.begun.has(id)) this.awaitOneMore();
      this.begun.add(id);
      this.written = [...this.written.filter((document) => document.id !== id), begun];
      this.state.setState(({ revision }) => ({ live: this.written, writtenId: id, revision: revision + 1 }));
      return;
    }
    const { id, markdown, name } = event;
    this.written = this.written.map((document) =>
      document.id === id
        ? { ...document, markdown: document.markdown + markdown, name: name ?? document.name }
        : document,
    );
    this.drawing.soon();
  }

  /** What the agent has begun in a turn that has failed needn't come. */
  endTurn(hasFailed = false): void {
    if (hasFailed && this.unsaved) this.unsaved.versions = 0;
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
   * more.
   */
  async saveNew(isOver: boolean): Promise<boolean> {
    const { unsaved } = this;
    const { account, journal, context } = this.parts;
    if (unsaved && !unsaved.isSeen) {
      const { versions = 0 } = (await journal.find(account.accountId, context).catch(() => null)) ?? {};
      unsaved.versions = Math.max(unsaved.versions, versions);
    }
    let isWhole = true;
    const save = () =>
      this.inTurn(async () => {
        isWhole = true;
        // The turn was saved meanwhile, or will be with the one that has begun since.
        if (!unsaved || this.unsaved !== unsaved) return;
        const listed = await this.read();
        const before = (unsaved.isSeen && this.known) || earlierVersionKeys(listed, await this.unsavedSince());
        await this.save(await readNewVersions(listed, before, (url) => this.parts.agent.readDocumentMarkdown(url)));
        this.know(listed);
        isWhole = this.isWhole(listed);
        if (isWhole && isOver && this.unsaved === unsaved) this.unsaved = null;
      });
    let isSaved = await save();
    if (isWhole || !unsaved) return isSaved;
    await lookAgain(async () => {
      isSaved = await save();
      return isSaved && isWhole;
    });
    // Should it be listed after all, it is saved with the next turn.
    if (!isWhole) unsaved.versions = 0;
    return isSaved;
  }

  private isWhole(listed: readonly PlanningDocument[]): boolean {
    return this.countWith(listed) >= this.awaited;
  }

  /** Some lists hold only the latest versions. */
  private countWith(listed: readonly PlanningDocument[]): number {
    return new Set([...(this.known ?? []), ...versionKeys(listed)]).size;
  }

  private awaitOneMore(): void {
    if (!this.unsaved) return;
    const { account, journal, context } = this.parts;
    this.unsaved.versions = Math.max(this.awaited, this.countWith(this.state.getState().served)) + 1;
    void journal.noteVersions(account.accountId, context, this.awaited);
  }

  /** People may have renamed, moved or deleted what the project got before. */
  private async unsavedSince(): Promise<number | undefined> {
    const { journal, account, context } = this.parts;
    return (await journal.find(account.accountId, context).catch(() => undefined))?.unsavedSince;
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
