import { createStore } from 'zustand';
import { AccountPlaces } from '../../../core/accountPlaces';
import type { AppServices } from '../../../core/services';
import { presentAccountId, SessionStore } from '../../../core/sessionStore';
import type { Unsaved } from '../../../plugins/generation/explainUnsaved';
import { FreshEntries } from '../../../plugins/generation/freshEntries';
import { GenerationEnded } from '../../../plugins/generation/generationErrors';
import { savedPath } from '../../../plugins/generation/keepResult';
import { awaitJobNews } from '../../../plugins/generation/openJobs';
import { ModelPart, modelEntryId, modelOutput, withPart } from '../../../plugins/threeD/modelFiles';
import type { ThreeDOperationResult } from '../../../plugins/threeD/threeDGeneration';
import { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { isWholeModel, modelsOf } from '../model/modelRules';
import type { HistoryServices } from '../model/readThreeDHistory';
import { findFile, type ThreeDModel, type WantedFile } from '../model/threeDModel';
import { describeOperation, sendOperation, type ThreeDOperation, whyRefused } from '../model/threeDOperation';
import { ThreeDHistory } from './threeDHistory';

type ThreeDRun =
  | { phase: 'idle' }
  /** `text` says what is being done. */
  | { phase: 'running'; text: string }
  | { phase: 'made'; hasFile: boolean }
  | { phase: 'failed'; failure: unknown };

/** Without an entry, the newest model is shown; without an animation, the model itself. */
export interface View {
  entryId: string | null;
  animationId: string | null;
}
const NEWEST: View = { entryId: null, animationId: null };

interface ThreeDWorkState {
  run: ThreeDRun;
  viewed: View;
  /** What the history doesn't list yet: the job that runs, jobs that have failed, and new models. The newest first. */
  entries: readonly MediaHistoryEntry[];
  /** Animations and converted files that were being made when the application ended. */
  awaited: readonly ModelPart[];
  /** The last result that could not be saved, until the next job; without an entry, a file of an older model. */
  unsaved: (Unsaved & { entryId: string | null }) | null;
}

/** The plugin as the catalogue has it now. */
interface ThreeDOffer {
  context: GenerationContext;
  /** Of a model; the history keeps it. */
  creditCost: number;
}

type Services = HistoryServices & Pick<AppServices, 'queue' | 'projects'>;
type Place = Pick<GenerationContext, 'projectId' | 'pluginType'>;

/** The jobs of one 3D plugin of a project, which run one at a time and outlive the screen, and what is known of its models. */
export class ThreeDWork {
  readonly history: ThreeDHistory;
  readonly state = createStore<ThreeDWorkState>(() => ({
    run: { phase: 'idle' },
    viewed: NEWEST,
    entries: [],
    awaited: [],
    unsaved: null,
  }));

  /** The view is pinned while people prepare an order for its model: they would pay for whatever replaced it. */
  private isViewHeld = false;
  /** Whether a new model was made while the view was pinned. */
  private isNewestWaiting = false;

  /** Changes the entries of the state. */
  readonly fresh: FreshEntries;

  constructor(
    private readonly services: Services,
    /** The account that pays for these jobs: none is started for another one. */
    private readonly accountId: string | null,
  ) {
    this.fresh = new FreshEntries(services, this.state, modelEntryId);
    this.history = new ThreeDHistory(services);
    this.history.state.subscribe(({ entries }, before) => {
      if (entries !== before.entries) this.fresh.drop((entry) => entries.some((listed) => tellsAll(listed, entry)));
    });
  }

  /** null for what was refused, because another job runs or the model doesn't allow it, and for what has failed. */
  async run({ context, creditCost }: ThreeDOffer, operation: ThreeDOperation): Promise<ThreeDOperationResult | null> {
    const isOwnerHere = SessionStore.getState().accountId === presentAccountId(this.accountId);
    if (this.state.getState().run.phase === 'running' || !isOwnerHere) return null;
    const reason = whyRefused(operation);
    if (reason !== null) {
      this.state.setState({ run: { phase: 'failed', failure: new Error(reason) } });
      return null;
    }
    if (operation.kind === 'generate') this.isViewHeld = false;
    const text = describeOperation(operation);
    let pending = this.fresh.begin({ prompt: text, referenceCount: 0, dropdowns: {}, curation: {} }, 0);
    this.state.setState({ run: { phase: 'running', text }, unsaved: null });
    const onAccepted = (messageId: number) => {
      const { id } = pending;
      pending = { ...pending, id: modelEntryId(messageId) };
      this.fresh.list(pending, id);
    };
    try {
      const result = await sendOperation(
        this.services.threeDGeneration,
        { context, creditCost, onAccepted },
        operation,
      );
      const { resultUrl, entry, kept } = result;
      this.tellHistory(operation, result);
      this.fresh.list(entry, pending.id);
      if (entry) this.showResult(entry, operation);
      this.state.setState({ run: { phase: 'made', hasFile: resultUrl !== null } });
      void kept.then((outcome) => {
        if (!outcome.isKept) this.state.setState({ unsaved: { ...outcome, entryId: entry?.id ?? null } });
      });
      // Without an event, nothing has marked the history as stale.
      void this.history.read(context, { isDoubted: true });
      return result;
    } catch (failure) {
      // The id that the failure has in the server's history too, so that it is listed once.
      const messageId = failure instanceof GenerationEnded ? failure.messageId : null;
      const id = messageId === null ? pending.id : modelEntryId(messageId);
      this.fresh.fail({ ...pending, id }, failure, pending.id);
      this.state.setState({ run: { phase: 'failed', failure } });
      return null;
    }
  }

  /** Lists jobs that were running when the application ended as pending. */
  async resume(place: Place): Promise<void> {
    await this.fresh.resume(place, (job) => {
      const part = ModelPart.safeParse(job.result?.part).data;
      if (!part) return job;
      // Nobody knows whether the service has taken it. The message that it names is that of the model.
      if (job.progress === 0) return { ...job, result: undefined };
      this.awaitPart(part, job.id);
      return null;
    });
  }

  /** Where a file can be had without paying for it; null for one that was never converted. */
  knownFile(wanted: WantedFile): string | null {
    const { model } = wanted;
    const content = this.history.state.getState().contents.get(model.messageId ?? 0) ?? model.content;
    return findFile({ ...wanted, model: { ...model, content } });
  }

  /** Whether it was asked for before the last start, and is on its way. */
  isAwaited({ model, animationId, format }: WantedFile): boolean {
    return this.awaitedOf(model).some((part) => part.format === format && (part.animation ?? null) === animationId);
  }

  awaitedAnimations(model: ThreeDModel): string[] {
    return this.awaitedOf(model).flatMap(({ format, animation }) => (format === undefined && animation) || []);
  }

  private awaitedOf({ messageId }: ThreeDModel): ModelPart[] {
    return this.state.getState().awaited.filter((part) => part.of === messageId);
  }

  /** Converts the model, and has it paid for, only where that wasn't done before. null when that was refused or has failed. */
  async resolveDownloadUrl(offer: ThreeDOffer, wanted: WantedFile): Promise<string | null> {
    const known = this.knownFile(wanted);
    return known ?? (await this.run(offer, { kind: 'download', ...wanted }))?.resultUrl ?? null;
  }

  /** Where the project has what the service has at an address. */
  async findKept({ context }: ThreeDOffer, address: string | null): Promise<string | undefined> {
    if (address) await savedPath({ url: address });
    const outputs = (await this.services.mediaHistory.listEntries(context)).flatMap((entry) => entry.outputs);
    return outputs.find(({ url, localPath }) => url === address && localPath)?.localPath;
  }

  /** Where the file can be copied from: the project, if it has all of it, else the service. Fails where it can't be had. */
  async findSource(offer: ThreeDOffer, wanted: WantedFile): Promise<{ sourceUrl: string; sourcePath?: string }> {
    const sourceUrl = await this.resolveDownloadUrl(offer, wanted);
    const { run } = this.state.getState();
    if (sourceUrl === null) throw run.phase === 'failed' ? run.failure : new Error('File was not saved.');
    const sourcePath = await this.findKept(offer, sourceUrl);
    const bytes = sourcePath && (await this.services.scopedFs.readFileBytes(sourcePath).catch(() => null));
    return bytes && isWholeModel(sourcePath, bytes) ? { sourceUrl, sourcePath } : { sourceUrl };
  }

  /** Saves the file as results are saved, so that a later save finds it and makes no duplicate. */
  async keepFile({ context }: ThreeDOffer, { model, format }: WantedFile, url: string, name: string): Promise<void> {
    const { entry, messageId } = model;
    const output =
      modelsOf(entry).find((each) => each.url === url) ?? modelOutput(messageId ?? 0, name, url, `_${format}`);
    const { localPath } = await this.services.mediaHistory.downloadOutput(context, { ...output, name }, entry);
    if (localPath === undefined) throw new Error('File was not saved.');
  }

  /** Forgets deleted entries. */
  forget(entryIds: readonly string[]): void {
    this.fresh.drop(({ id }) => entryIds.includes(id));
    this.history.forget(entryIds);
  }

  /** Pins a model in the view; null unpins it, and shows the newest one if it was made meanwhile. */
  holdView(view: View | null): void {
    this.isViewHeld = view !== null;
    if (view) this.state.setState({ viewed: view });
    else if (this.isNewestWaiting) this.view(NEWEST);
  }

  view(viewed: View): void {
    this.isNewestWaiting = false;
    this.state.setState({ viewed });
    // The failed job was about another model.
    if (this.state.getState().run.phase === 'failed') this.state.setState({ run: { phase: 'idle' } });
  }

  /** Resets the view and the status of the last job when the screen is left. */
  readonly leave = (): void => {
    this.isViewHeld = false;
    this.view(NEWEST);
    if (this.state.getState().run.phase !== 'running') this.state.setState({ run: { phase: 'idle' } });
  };

  private tellHistory(
    operation: ThreeDOperation,
    { resultUrl: url, workChannelMessageId }: ThreeDOperationResult,
  ): void {
    if (url === null) return;
    if (operation.kind === 'rig' && workChannelMessageId !== null) {
      const { rigType: rig_type, versionKey: version_key } = operation;
      const rigged = ThreeDHistoryContent.parse({ mode: 'auto_rig', result: url, rig_type, version_key });
      this.history.tell(workChannelMessageId, (listed = rigged) => listed);
    }
    if (operation.kind !== 'animation' && operation.kind !== 'download') return;
    const { messageId, output, content } = operation.model;
    if (messageId === null) return;
    const part =
      operation.kind === 'animation'
        ? { of: messageId, animation: operation.identifier }
        : { of: messageId, animation: operation.animationId ?? undefined, format: operation.format };
    const known = content ?? ThreeDHistoryContent.parse({ result: output.url });
    this.history.tell(messageId, (listed = known) => withPart(listed, part, url));
  }

  private showResult({ id }: MediaHistoryEntry, operation: ThreeDOperation): void {
    const source = operation.kind === 'generate' ? null : operation.model.entry.id;
    if (!this.isViewHeld) this.view(NEWEST);
    else if (source === this.state.getState().viewed.entryId) {
      this.state.setState({ viewed: { entryId: id, animationId: null } });
    } else this.isNewestWaiting = true;
  }

  /** The service has taken it, but may list it only once it has ended. */
  private awaitPart(part: ModelPart, jobId: string): void {
    this.state.setState(({ awaited }) => ({ awaited: [...awaited, part] }));
    awaitJobNews(this.services.queue, jobId, () =>
      this.state.setState(({ awaited }) => ({ awaited: awaited.filter((other) => other !== part) })),
    );
  }
}

/** Whether the history knows as much of a model as the job that made it. */
function tellsAll(listed: MediaHistoryEntry, entry: MediaHistoryEntry): boolean {
  const [model] = modelsOf(entry);
  const isSame = listed.id === entry.id || modelsOf(listed).some(({ url }) => url === model?.url);
  return isSame && (modelsOf(listed).length > 0 || !model);
}

const works = new WeakMap<HistoryServices['threeDGeneration'], AccountPlaces<Place, ThreeDWork>>();

/** The work of a project's plugin, whichever screen looks at it. */
export function threeDWorkAt(services: Services, place: Place): ThreeDWork {
  const known = works.get(services.threeDGeneration);
  const places =
    known ??
    new AccountPlaces<Place, ThreeDWork>(
      ({ projectId, pluginType }) => `${projectId}:${pluginType}`,
      (place, accountId) => {
        const work = new ThreeDWork(services, accountId);
        void work.resume(place);
        return work;
      },
    );
  if (!known) works.set(services.threeDGeneration, places);
  return places.at(place);
}
