import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { Kept } from '../generation/keepResult';
import type { HistoryReading } from '../history/historyReading';
import type { AnimationPresetCatalog, RigCatalog, ThreeDHistoryPage } from './threeDRecords';

/** The sides that a model can be made from, in the order in which they are sent. */
export const PICTURE_SLOTS = ['image', 'front', 'back', 'left', 'right'] as const;
type PictureSlot = (typeof PICTURE_SLOTS)[number];
export type ThreeDPictures = Partial<Record<PictureSlot, File>>;

export interface ThreeDOperationResult {
  /** The server's message that holds the result. */
  workChannelMessageId: number | null;
  /** null when the service has given no file. */
  resultUrl: string | null;
  /** The new model; null for work on another one. */
  entry: MediaHistoryEntry | null;
  /** Settles when the result is saved in its project, or can't be. */
  kept: Promise<Kept>;
}

export interface ThreeDRequest {
  context: GenerationContext;
  /** Of a model; the history keeps it. */
  creditCost?: number;
  /** The service has taken the request: the new model will be this message. */
  onAccepted?(messageId: number): void;
}

export interface GenerateModelRequest extends ThreeDRequest {
  viewMode: string;
  topology: string;
  images: ThreeDPictures;
}

export interface RemeshRequest extends ThreeDRequest {
  /** The message or the address of the model. */
  input: string;
  topology: string;
  faceLimit: number;
}

export interface TextureRequest extends ThreeDRequest {
  /** The message or the address of the model. */
  input: string;
  referenceType: string;
  images: ThreeDPictures;
  pbr?: boolean;
}

export interface ConvertRequest extends ThreeDRequest {
  sourceMessageId: number;
  animationIdentifier?: string;
  format: string;
  /** What the file is to be called, without its ending. */
  name?: string;
}

export interface AutoRigRequest extends ThreeDRequest {
  sourceMessageId: number;
  versionKey: string;
  rigType: string;
}

export interface AnimationRetargetRequest extends ThreeDRequest {
  sourceMessageId: number;
  animationIdentifier: string;
}

export interface ThreeDHistoryOptions extends Pick<HistoryReading, 'since' | 'isDoubted'> {
  limit?: number;
  cursor?: number | null;
  sortOrder?: 'asc' | 'desc';
}

/**
 * Makes 3D models from pictures and works on them. Each operation is a job of the queue from its request to its end, and
 * fails with a `GenerationResultUnconfirmed` when nobody can say what became of it.
 */
export interface ThreeDGeneration {
  generate(request: GenerateModelRequest): Promise<ThreeDOperationResult>;
  remesh(request: RemeshRequest): Promise<ThreeDOperationResult>;
  texture(request: TextureRequest): Promise<ThreeDOperationResult>;
  convert(request: ConvertRequest): Promise<ThreeDOperationResult>;
  autoRig(request: AutoRigRequest): Promise<ThreeDOperationResult>;
  animationRetarget(request: AnimationRetargetRequest): Promise<ThreeDOperationResult>;

  listRigCatalogs(): Promise<RigCatalog[]>;
  listAnimationPresets(sourceMessageId: number): Promise<AnimationPresetCatalog>;
  /** null where no server knows the project. */
  listHistory(context: GenerationContext, options?: ThreeDHistoryOptions): Promise<ThreeDHistoryPage | null>;
  deleteHistory(context: GenerationContext, messageIds: readonly number[]): Promise<void>;

  /** Only where there is a server: asks what became of the jobs that nobody follows any more, also of those that a project has just been opened for. */
  recoverPendingOperations?(openedProjectId?: string): Promise<void>;
}
