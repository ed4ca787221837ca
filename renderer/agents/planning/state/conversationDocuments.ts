import { createStore } from 'zustand';
import { lookAgain } from '../../../core/lookAgain';
import { ProjectFolderMissingError } from '../../../projects/model/files/projectFolder';
import { autosavePlanningDocuments, mergeDocumentsById } from '../../documents/planningDocuments';
import type { PlanDocumentStreamEvent, PlanningDocument } from '../planningAgent';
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

/** A turn that the project may not have all documents of. */
export interface UnsavedTurn {
  /** By the clock of the service. */
  sentAt: number;
  /** As `ConversationDocuments` knew them. */
  knownVersions?: readonly string[];
}

/**
 * The documents of a conversation. Each version that a turn brings is saved into the project once: after the turn the list
 * is read, and whatever it has that wasn't `known` is new. As long as it may lack something, it is polled.
 */
export class ConversationDocuments {
  readonly state = createStore<ShownDocuments>(() => ({
    served: [],
    live: [],
    writtenId: null,
    revision: 0,
    saveError: null,
    saves: 0,
  }));
  /** Versions that needn't be saved (again), whatever people have done with their files; null before the first list. */
  private known: ReadonlySet<string> | null = null;
  /** How many versions the agent has begun to write that the service hasn't listed yet. */
  private awaited = 0;
  /** The agent may have written something while nobody listened here. */
  private hasGap = false;
  /** What the agent has begun to write in this turn. */
  private begun = new Set<string>();
  /** The latest search for new versions. It looks for what earlier ones haven't found, too. */
  private search: symbol | null = null;
  /** Grows whenever the agent begins or ends to write: a list that was asked for before knows nothing of it. */
  private generation = 0;
  private written: readonly PlanningDocument[] = [];
  private saving = Promise.resolve(true);
  private readonly drawing = new OncePerFrame(() => this.state.setState({ live: this.written }));

  constructor(
    private readonly parts: ConversationParts,
    /** undefined: the project has all. */
    private readonly unsavedTurn: () => Promise<UnsavedTurn | undefined>,
  ) {}

  get knownVersions(): string[] | undefined {
    return this.known ? [...this.known] : undefined;
  }

  async read(): Promise<readonly PlanningDocument[]> {
    const { generation } = this;
    const served = await this.parts.agent.listDocuments(this.parts.context);
    const unsaved = await this.unsavedTurn();
    // What is there before a turn needn't be saved.
    if (!unsaved) this.know(versionKeys(served));
    this.known ??= new Set(unsaved?.knownVersions ?? versionKeys(served, unsaved?.sentAt));
    if (generation !== this.generation) return served;
    this.state.setState({ served });
    const isWhole = this.countNew(served) >= this.awaited;
    if (this.state.getState().writtenId === null && isWhole) this.dropWritten();
    return served;
  }

  beginTurn(): void {
    this.begun = new Set();
  }

  missEvents(): void {
    this.hasGap = true;
  }

  hear(event: PlanDocumentStreamEvent): void {
    const { id } = event;
    const isFirst = !this.begun.has(id);
    this.begun.add(id);
    if (event.type === 'started') {
      const { name, version = 0 } = event;
      const begun = { id, name, version, markdown: '', versions: [], updatedAt: new Date().toISOString() };
      this.generation += 1;
      if (isFirst) this.awaited += 1;
      this.written = [...this.written.filter((document) => document.id !== id), begun];
      this.state.setState(({ revision }) => ({ live: this.written, writtenId: id, revision: revision + 1 }));
      return;
    }
    const { markdown, name } = event;
    // It was begun before anybody listened here.
    if (isFirst) this.missEvents();
    this.written = this.written.map((document) =>
      document.id === id
        ? { ...document, markdown: document.markdown + markdown, name: name ?? document.name }
        : document,
    );
    this.drawing.soon();
  }

  /** What the agent has begun in a turn that has failed needn't come. */
  endTurn(hasFailed = false): void {
    if (hasFailed) this.expectNothing();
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
   * Puts the versions into the project that are new in the list. Answers whether it has all. `isOver`: the agent writes no
   * more, and what the list lacks is waited for.
   */
  async saveNew(isOver: boolean): Promise<boolean> {
    const search = Symbol();
    this.search = search;
    const { begun } = this;
    let isSaved = false;
    const look = async () => {
      if (this.search !== search) return true;
      let added = 0;
      isSaved = await this.inTurn(async () => {
        added = await this.saveListed();
      });
      // What has come may be another computer's: only a list without anything new is the last.
      return isSaved && added === 0 && this.awaited === 0 && !this.hasGap;
    };
    if (!(await look()) && isOver) await lookAgain(look);
    if (this.search !== search) return false;
    // What isn't listed by now counts as missing, unless the next turn has begun and may be writing it.
    if (isOver && this.begun === begun) this.expectNothing();
    return isSaved;
  }

  /** Answers how many versions were new. */
  private async saveListed(): Promise<number> {
    const listed = await this.read();
    const readMarkdown = (url: string) => this.parts.agent.readDocumentMarkdown(url);
    await this.save(await readNewVersions(listed, this.known ?? new Set(), readMarkdown));
    const added = this.countNew(listed);
    if (added === 0) return 0;
    this.know(versionKeys(listed));
    this.awaited = Math.max(this.awaited - added, 0);
    this.hasGap = false;
    const { account, journal, context } = this.parts;
    await journal.keepVersions(account.accountId, context, this.knownVersions ?? []);
    return added;
  }

  private expectNothing(): void {
    this.awaited = 0;
    this.hasGap = false;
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

  private know(versions: ReadonlySet<string>): void {
    this.known = new Set([...(this.known ?? []), ...versions]);
  }

  private dropWritten(): void {
    this.drawing.cancel();
    this.written = [];
    this.state.setState({ live: [] });
  }
}

const versionKey = (id: string, version: number): string => `${id}:${version}`;

/** The versions of the documents, as "<id>:<version>": all, or those that were there before a moment. */
function versionKeys(documents: readonly PlanningDocument[], moment = Number.POSITIVE_INFINITY): Set<string> {
  const keys = documents.flatMap(({ id, version: latest, updatedAt, versions = [] }) => {
    // A new name changes the date of the document alone.
    const dates = new Map([[latest, updatedAt], ...versions.map((each) => [each.version, each.createdAt] as const)]);
    return [...dates].flatMap(([version, date]) => (Date.parse(date) >= moment ? [] : versionKey(id, version)));
  });
  return new Set(keys);
}

/** The versions that weren't there before, each as a document with its text. */
async function readNewVersions(
  documents: readonly PlanningDocument[],
  before: ReadonlySet<string>,
  readMarkdown: (url: string) => Promise<string>,
): Promise<PlanningDocument[]> {
  const isNew = (id: string, version: number) => !before.has(versionKey(id, version));
  const found = documents.map(async (document) => {
    const { id, versions = [] } = document;
    const older = versions.filter(({ version }) => version !== document.version && isNew(id, version));
    const read = older.map(async ({ version, downloadUrl }) => ({
      ...document,
      version,
      markdown: await readMarkdown(downloadUrl),
    }));
    return [...(await Promise.all(read)), ...(isNew(id, document.version) ? [document] : [])];
  });
  return (await Promise.all(found)).flat();
}
