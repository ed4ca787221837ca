import { createStore } from 'zustand';
import { AccountPlaces } from '../../../core/accountPlaces';
import { DraftsOnDisk } from '../../../core/draftsOnDisk';
import type { AppServices } from '../../../core/services';
import { presentAccountId, SessionStore } from '../../../core/sessionStore';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryInputs } from '../../../projects/model/mediaHistory';
import { nowIso } from '../../../projects/model/recordValues';
import { FreshEntries } from '../../generation/freshEntries';
import { mediaEntryId } from '../../generation/mediaOutputs';
import type { CurationAnswer, SpriteCurationRequest } from '../../generation/serviceReplies';
import { estimateCreditCost } from '../../inputs/creditEstimate';
import { presetCurationAnswers } from '../../inputs/inputValues';
import { type CurationGroup, getMediaInputConfig, type MediaInputConfig } from '../../inputs/mediaInputConfig';
import { type Entered, InputsDraft, isEnough, MediaInputs } from './mediaInputs';

type Curation = MediaHistoryInputs['curation'];

/** What stood in the fields when the button was pressed. Whatever is entered afterwards is for the next one. */
interface Order extends Entered {
  plugin: MediaPlugin;
  creditCost: number;
}

type MediaRun =
  | { phase: 'idle' }
  /** Asks what the prompt leaves open, before anything is paid for. */
  | { phase: 'asking'; order: Order; groups: readonly CurationGroup[]; defaults: Curation; isAnalyzing: boolean }
  | { phase: 'making' }
  /** `isKept`: its files are saved, where they are to be. */
  | { phase: 'made'; isKept: boolean }
  /** The service wants to know something before it goes on. */
  | { phase: 'questioned'; request: SpriteCurationRequest };

interface MediaWorkState {
  run: MediaRun;
  /** What the history doesn't list yet: what is being made, was made or has failed. The newest first. */
  entries: readonly MediaHistoryEntry[];
}

/** The plugin as the catalogue has it now. */
interface MediaPlugin {
  context: GenerationContext;
  config: MediaInputConfig;
}

const drafts = new DraftsOnDisk('quorvel_media_drafts_v1', InputsDraft);

/** What one plugin of a project makes, one thing at a time, from what was entered to the result. It goes on while people are elsewhere. */
export class MediaWork {
  readonly inputs: MediaInputs;
  readonly state = createStore<MediaWorkState>(() => ({ run: { phase: 'idle' }, entries: [] }));
  /** Changes the entries of the state. */
  readonly fresh: FreshEntries;
  /** What is older was tried before the last start. */
  readonly since = nowIso();
  private answerQuestion: (answers: readonly CurationAnswer[] | null) => void = () => {};

  constructor(
    private readonly services: Services,
    config: MediaInputConfig,
    /** The account that pays for these generations: none is started for another one. */
    private readonly accountId: string | null,
    /** Where it is, for what is entered there. */
    place: string,
  ) {
    this.fresh = new FreshEntries(services, this.state, mediaEntryId);
    this.inputs = new MediaInputs(services, config, drafts.find(place));
    this.inputs.state.subscribe(() => {
      if (this.isOwnerHere()) drafts.keep(place, this.inputs.draft());
    });
  }

  /** Asks what is open, if anything is, and generates. */
  start(plugin: MediaPlugin): void {
    const { config } = plugin;
    const { phase } = this.state.getState().run;
    const entered = this.inputs.take();
    const isFree = phase === 'idle' || phase === 'made';
    if (!isFree || !this.inputs.areRead() || !isEnough(entered, config)) return;
    this.inputs.noteTaken();
    const { prompt, dropdowns } = entered.inputs;
    const order = { ...entered, plugin, creditCost: estimateCreditCost(config, dropdowns, prompt.length) };
    if (config.curation.length === 0) void this.generate(order, {});
    else void this.ask(order);
  }

  /** The questions before a generation are answered. */
  confirm(answers: Curation): void {
    const { run } = this.state.getState();
    if (run.phase === 'asking' && !run.isAnalyzing) void this.generate(run.order, answers);
  }

  /** Answers what the service asks; null ends the generation. */
  answer(answers: readonly CurationAnswer[] | null): void {
    this.answerQuestion(answers);
    this.answerQuestion = () => {};
  }

  cancelQuestions(): void {
    if (this.state.getState().run.phase === 'asking') this.show({ phase: 'idle' });
    else this.answer(null);
  }

  private isOwnerHere(): boolean {
    return SessionStore.getState().accountId === presentAccountId(this.accountId);
  }

  private async ask(order: Order): Promise<void> {
    const { mediaGeneration } = this.services;
    const { context, config } = order.plugin;
    const { curationPreset: preset } = order;
    const preferred = (groups: readonly CurationGroup[]) => (preset ? presetCurationAnswers(preset, groups) : {});
    const usual = { order, groups: config.curation, defaults: preferred(config.curation), isAnalyzing: false };
    const asking = { phase: 'asking', ...usual, isAnalyzing: mediaGeneration.analyzeCuration !== undefined } as const;
    this.show(asking);
    const isCurrent = () => this.state.getState().run === asking;
    try {
      const answer = await mediaGeneration.analyzeCuration?.({
        prompt: order.inputs.prompt,
        pluginType: context.pluginType,
        hasReference: order.referenceFiles.length > 0,
      });
      if (!isCurrent()) return;
      if (answer && answer.groups.length > 0) {
        const defaults = { ...answer.defaults, ...preferred(answer.groups) };
        this.show({ ...asking, groups: answer.groups, defaults, isAnalyzing: false });
      } else if (answer && config.outputKind !== 'audio') await this.generate(order, answer.defaults);
      else this.show({ phase: 'asking', ...usual });
    } catch (failure) {
      console.warn('Curation analysis failed.', failure);
      if (!isCurrent()) return;
      this.fresh.fail(this.fresh.begin(order.inputs, order.creditCost), failure);
      this.show({ phase: 'idle' });
    }
  }

  private async generate(order: Order, curation: Curation): Promise<void> {
    if (!this.isOwnerHere()) return this.show({ phase: 'idle' });
    const { referenceFiles, creditCost } = order;
    const { context, config } = order.plugin;
    const inputs = { ...order.inputs, curation };
    let entry = this.fresh.begin(inputs, creditCost);
    const make = (id = entry.id) => {
      const earlierId = entry.id;
      entry = { ...entry, id };
      this.fresh.list(entry, earlierId);
      this.show({ phase: 'making' });
    };
    this.show({ phase: 'making' });
    let isCancelled = false;
    try {
      const { historyEntry, kept } = await this.services.mediaGeneration.generate({
        context,
        config: { outputKind: config.outputKind, creditCost },
        inputs,
        referenceFiles,
        onAccepted: (messageId) => make(mediaEntryId(messageId)),
        onSpriteCuration: async (request, signal) => {
          this.fresh.list({ ...entry, status: 'asking' });
          this.show({ phase: 'questioned', request });
          const answers = await new Promise<readonly CurationAnswer[] | null>((answer) => {
            this.answerQuestion = answer;
            signal.addEventListener('abort', () => answer(null));
          });
          if (answers || signal.aborted) make();
          else {
            // The service is told while people go on with something else.
            isCancelled = true;
            this.fresh.list(null, entry.id);
            this.show({ phase: 'idle' });
          }
          return answers;
        },
      });
      this.fresh.list(historyEntry, entry.id);
      const made = { phase: 'made', isKept: false } as const;
      this.show(made);
      const { isKept, entry: saved } = await kept;
      this.fresh.update(saved);
      if (isKept && this.state.getState().run === made) this.show({ ...made, isKept });
    } catch (failure) {
      if (isCancelled) return;
      console.warn('Media generation failed.', failure);
      this.fresh.fail(entry, failure);
      this.show({ phase: 'idle' });
    }
  }

  private show(run: MediaRun): void {
    this.state.setState({ run });
  }
}

type Services = Pick<AppServices, 'mediaGeneration' | 'scopedFs' | 'remoteAssets' | 'queue' | 'projects'>;
type Place = Pick<GenerationContext, 'projectId' | 'pluginType' | 'category'>;

const works = new WeakMap<Services['mediaGeneration'], AccountPlaces<Place, MediaWork>>();

/** The work of a project's plugin, whichever screen looks at it. */
export function mediaWorkAt(services: Services, place: Place): MediaWork {
  const known = works.get(services.mediaGeneration);
  const keyOf = ({ projectId, pluginType }: Place) => `${projectId}:${pluginType}`;
  const places =
    known ??
    new AccountPlaces<Place, MediaWork>(keyOf, (place, accountId) => {
      const config = getMediaInputConfig(place.pluginType, place.category);
      const work = new MediaWork(services, config, accountId, keyOf(place));
      void work.fresh.resume(place);
      return work;
    });
  if (!known) works.set(services.mediaGeneration, places);
  return places.at(place);
}
