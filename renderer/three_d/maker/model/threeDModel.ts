// One model of the history: what may be done with it, and where its files are.
import { isLocalOnlyEntry } from '../../../plugins/history/historyEntries';
import { animationAsModel, conversionStatus, parseThreeDMessageId } from '../../../plugins/threeD/modelFiles';
import { resolveResultUrlForFormat } from '../../../plugins/threeD/resultUrl';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import {
  animationResultUrl,
  downloadAssetState,
  entryOutputOfFormat,
  isExportFormatAllowed,
  isRiggedContent,
  lastIdentifierSegment,
  type ModelOutput,
  modelsOf,
} from './modelRules';
import type { ModelContents } from './readThreeDHistory';

export interface ThreeDModel {
  entry: MediaHistoryEntry;
  output: ModelOutput;
  /** The server's message that work on the model starts from; null where the server doesn't know the model. */
  messageId: number | null;
  /** What that message tells; null until the history has it. */
  content: ThreeDHistoryContent | null;
}

/** null for an entry without a model, such as one that is being made. */
function modelOf(entry: MediaHistoryEntry, contents: ModelContents): ThreeDModel | null {
  const [output] = modelsOf(entry);
  if (!output) return null;
  const own = isLocalOnlyEntry(entry) ? null : parseThreeDMessageId(entry.id);
  const ownContent = own === null ? undefined : contents.get(own);
  if (ownContent) return { entry, output, messageId: own, content: ownContent };
  const [messageId, content] = [...contents].find(([, { result }]) => result === output.url) ?? [own, null];
  return { entry, output, messageId, content };
}

/** The one that was chosen, else the newest. */
export function findModel(
  entries: readonly MediaHistoryEntry[],
  contents: ModelContents,
  entryId: string | null,
): ThreeDModel | null {
  const chosen = entries.find(({ id }) => id === entryId);
  const entry = chosen && modelsOf(chosen).length > 0 ? chosen : entries.find((each) => modelsOf(each).length > 0);
  return entry ? modelOf(entry, contents) : null;
}

export type ModelTool = 'remesh' | 'texture' | 'rig' | 'animation' | 'download';

const GENERATE_FIRST = 'Generate a model first — post-processing runs on the latest result.';
export const NOT_LINKED =
  '서버 히스토리와 연결되지 않은 모델이에요. 생성 후 잠시 기다리거나 히스토리에서 다시 선택해주세요.';

/** Why the tool can't be used on the model; null where it can. */
export function disabledReason(tool: ModelTool, model: ThreeDModel | null): string | null {
  if (!model) return GENERATE_FIRST;
  const isRigged = isRiggedContent(model.content);
  const isKnown = model.messageId !== null;
  switch (tool) {
    case 'remesh':
      return isRigged ? '리깅된 모델은 리메시할 수 없어요.' : null;
    case 'texture':
      return isRigged ? '리깅된 모델은 텍스처를 생성할 수 없어요.' : null;
    case 'rig':
      return isRigged ? '이미 리깅된 모델이에요.' : isKnown ? null : NOT_LINKED;
    case 'animation':
      if (!isRigged) return 'Auto Rig를 먼저 실행해주세요.';
      return isKnown ? null : '서버 히스토리에서 Auto Rig 결과를 선택해주세요.';
    case 'download':
      return null;
  }
}

/** A file that people want of a model, or of one of its animations. */
export interface WantedFile {
  model: ThreeDModel;
  animationId: string | null;
  format: string;
}

export const isFileAllowed = ({ model, animationId, format }: WantedFile): boolean =>
  isExportFormatAllowed(downloadAssetState(model.content, animationId), format);

/** Where its files are told of: with the animation, else with the model. */
const filesOf = ({ model: { content }, animationId }: WantedFile) =>
  content && animationId !== null ? animationAsModel(content, animationId) : content;

/** null for a file that would have to be converted first. */
export function findFile(wanted: WantedFile): string | null {
  const { model, animationId, format } = wanted;
  const files = filesOf(wanted);
  const told = files && resolveResultUrlForFormat(files, format);
  // The service may list a new model as running for a while.
  return told || (animationId === null && entryOutputOfFormat(model.entry, format)?.url) || null;
}

/** Also where somebody else has asked for it. */
export function isBeingConverted(wanted: WantedFile): boolean {
  const files = filesOf(wanted);
  return files !== null && ['pending', 'running'].includes(conversionStatus(files, wanted.format) ?? '');
}

/** The model's name without its ending. */
export const nameOfModel = ({ output }: ThreeDModel): string => output.name.replace(/\.[^.]+$/, '');

/** What the file is called where people keep it. The project may have it under another name. */
export function nameOfFile({ model, animationId, format }: WantedFile): string {
  const name = animationId === null ? nameOfModel(model) : `3d-${lastIdentifierSegment(animationId)}-${format}`;
  return `${name || `3d-${format}`}.${format}`;
}

/** What the 3D view shows of it. */
export function viewedFile(
  { content, output }: ThreeDModel,
  animationId: string | null,
): Pick<ModelOutput, 'url' | 'name' | 'localPath'> {
  const url = animationResultUrl(content, animationId);
  return url && animationId !== null ? { url, name: `${animationId.replace(/[^\w.-]+/g, '_')}.glb` } : output;
}
