import { keepResult, type ResultPlace } from '../plugins/generation/keepResult';
import { modelEntry } from '../plugins/threeD/modelFiles';
import type {
  AnimationRetargetRequest,
  AutoRigRequest,
  ConvertRequest,
  GenerateModelRequest,
  RemeshRequest,
  TextureRequest,
  ThreeDGeneration,
  ThreeDHistoryOptions,
  ThreeDOperationResult,
} from '../plugins/threeD/threeDGeneration';
import {
  type AnimationPresetCatalog,
  type RigCatalog,
  ThreeDHistoryContent,
  type ThreeDHistoryItem,
  type ThreeDHistoryPage,
} from '../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../projects/model/generationContext';
import { nowIso } from '../projects/model/recordValues';

const DELAY_MS = 1_800;
const MODEL_URL = '/models/character.fbx';
const MODEL = { result: MODEL_URL, preview: MODEL_URL, result_format: 'fbx' };
const FIRST_ID = 1001;

const pause = () => new Promise((resolve) => setTimeout(resolve, DELAY_MS));

/** Every operation gives the same model. The history lasts as long as the page. */
export class MockThreeDGenerationService implements ThreeDGeneration {
  /** The newest first. */
  private readonly histories = new Map<string, ThreeDHistoryItem[]>();
  private nextId = FIRST_ID;

  constructor(private readonly mediaHistory: ResultPlace) {}

  generate({ context, topology, viewMode }: GenerateModelRequest): Promise<ThreeDOperationResult> {
    return this.run(context, { mode: 'image', topology, view_mode: viewMode }, MODEL);
  }

  remesh({ context, topology }: RemeshRequest): Promise<ThreeDOperationResult> {
    return this.run(context, { mode: 'remesh', topology }, MODEL);
  }

  texture({ context, referenceType }: TextureRequest): Promise<ThreeDOperationResult> {
    return this.run(context, { mode: 'texture', reference_type: referenceType }, MODEL);
  }

  async convert(request: ConvertRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier, format } = request;
    await pause();
    const history = this.historyOf(context);
    const item = history.find(({ id }) => id === sourceMessageId) ?? history[0];
    if (!item) return resultOf(null, MODEL_URL);
    const { content } = item;
    const converted = { [format]: MODEL_URL };
    const animation = animationIdentifier === undefined ? undefined : content.animations[animationIdentifier];
    if (animation) animation.converted_results = { ...animation.converted_results, ...converted };
    else if (!animationIdentifier) content.converted_results = { ...content.converted_results, ...converted };
    return resultOf(item.id, MODEL_URL);
  }

  autoRig({ context, sourceMessageId, versionKey, rigType }: AutoRigRequest): Promise<ThreeDOperationResult> {
    console.warn(
      '[3d-auto-rig] MockThreeDGenerationService — no HTTP request: there is no progress stream outside the desktop shell.',
      { sourceMessageId, versionKey, rigType },
    );
    const rig = {
      mode: 'auto_rig',
      asset_state: 'rigged',
      source_message_id: sourceMessageId,
      version_key: versionKey,
      rig_type: rigType,
      spec: 'tripo',
      out_format: 'glb',
    } as const;
    return this.run(context, rig, { ...MODEL, result_format: 'glb' });
  }

  async animationRetarget(request: AnimationRetargetRequest): Promise<ThreeDOperationResult> {
    const { context, sourceMessageId, animationIdentifier } = request;
    await pause();
    const item = this.historyOf(context).find(({ id }) => id === sourceMessageId);
    if (!item) return resultOf(null, null);
    item.content.animations = {
      ...item.content.animations,
      [animationIdentifier]: { status: 'completed', result: MODEL_URL, preview: MODEL_URL, result_format: 'glb' },
    };
    return resultOf(item.id, MODEL_URL);
  }

  async listRigCatalogs(): Promise<RigCatalog[]> {
    const catalog = { provider: 'tripo', status: 'active' };
    return [
      {
        ...catalog,
        id: 1,
        versionKey: 'v1.0-20240301',
        displayName: 'Biped',
        rigTypes: [{ type: 'biped', enabled: true, purpose: 'humanoid' }],
      },
      {
        ...catalog,
        id: 2,
        versionKey: 'v2.5-20260210',
        displayName: 'Creature',
        rigTypes: [{ type: 'quadruped', enabled: true, purpose: 'creature' }],
      },
    ];
  }

  async listAnimationPresets(sourceMessageId: number): Promise<AnimationPresetCatalog> {
    return {
      sourceMessageId,
      rigVersionKey: 'v1.0-20240301',
      presetVersionKey: 'presets-v1',
      rigType: 'biped',
      categories: [
        {
          category: 'locomotion',
          presets: [
            { identifier: 'preset:biped:walk', displayName: 'Walk' },
            { identifier: 'preset:biped:run', displayName: 'Run' },
          ],
        },
        { category: 'action', presets: [{ identifier: 'preset:biped:climb', displayName: 'Climb' }] },
      ],
    };
  }

  async listHistory(context: GenerationContext, { sortOrder }: ThreeDHistoryOptions = {}): Promise<ThreeDHistoryPage> {
    const items = structuredClone(this.historyOf(context));
    return { items: sortOrder === 'asc' ? items.reverse() : items, nextCursor: null, hasNext: false };
  }

  async deleteHistory(context: GenerationContext, messageIds: readonly number[]): Promise<void> {
    const kept = this.historyOf(context).filter(({ id }) => !messageIds.includes(id));
    this.histories.set(keyOf(context), kept);
  }

  private historyOf(context: GenerationContext): ThreeDHistoryItem[] {
    return this.histories.get(keyOf(context)) ?? [];
  }

  private async run(
    context: GenerationContext,
    fields: Partial<ThreeDHistoryContent>,
    result: typeof MODEL,
  ): Promise<ThreeDOperationResult> {
    const item: ThreeDHistoryItem = {
      id: this.nextId++,
      status: 'pending',
      createdAt: nowIso(),
      role: 'assistant',
      content: { ...ThreeDHistoryContent.parse({}), ...fields },
    };
    this.histories.set(keyOf(context), [item, ...this.historyOf(context)]);
    await pause();
    item.status = 'completed';
    Object.assign(item.content, result);
    const note = { prompt: item.content.mode, referenceCount: 0, creditCost: 0 };
    const entry = modelEntry(item.id, MODEL_URL, item.content, note);
    return {
      ...resultOf(item.id, MODEL_URL),
      entry,
      kept: keepResult(this.mediaHistory, context, { kind: 'entry', entry }),
    };
  }
}

const resultOf = (workChannelMessageId: number | null, resultUrl: string | null): ThreeDOperationResult => ({
  workChannelMessageId,
  resultUrl,
  entry: null,
  kept: Promise.resolve({ isKept: true }),
});

function keyOf({ projectId, pluginType }: GenerationContext): string {
  return `${projectId}:${pluginType}`;
}
