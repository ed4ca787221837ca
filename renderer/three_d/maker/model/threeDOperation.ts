// What people can have done by the service: a new model, or work on one that is there.
import type { ThreeDGeneration, ThreeDOperationResult, ThreeDRequest } from '../../../plugins/threeD/threeDGeneration';
import type { Topology } from './modelRules';
import {
  disabledReason,
  isFileAllowed,
  NOT_LINKED,
  nameOfModel,
  type ThreeDModel,
  type WantedFile,
} from './threeDModel';

type WorkOn<Kind, Wish> = { kind: Kind; model: ThreeDModel } & Wish;

export type ThreeDOperation =
  | { kind: 'generate'; image: File; topology: Topology }
  | WorkOn<'remesh', { topology: Topology; faceLimit: number }>
  | WorkOn<'texture', { image: File; pbr: boolean }>
  | WorkOn<'rig', { versionKey: string; rigType: string }>
  | WorkOn<'animation', { identifier: string }>
  | WorkOn<'download', WantedFile>;

/** null where nothing is in its way. */
export function whyRefused(operation: ThreeDOperation): string | null {
  if (operation.kind === 'generate') return null;
  const reason = disabledReason(operation.kind, operation.model);
  if (reason !== null || operation.kind !== 'download') return reason;
  if (operation.model.messageId === null) return NOT_LINKED;
  return isFileAllowed(operation) ? null : '리깅·애니메이션은 이 포맷으로 변환할 수 없어요.';
}

/** Shown while it runs. */
export function describeOperation(operation: ThreeDOperation): string {
  switch (operation.kind) {
    case 'generate':
      return 'Generating 3D model…';
    case 'remesh':
      return 'Remeshing model…';
    case 'texture':
      return 'Generating texture…';
    case 'rig':
      return `Auto Rig (${operation.rigType}) · msg ${operation.model.messageId}…`;
    case 'animation':
      return `Animation Retarget (${operation.identifier})…`;
    case 'download':
      return `.${operation.format} 변환 중…`;
  }
}

export function sendOperation(
  generation: ThreeDGeneration,
  request: ThreeDRequest,
  operation: ThreeDOperation,
): Promise<ThreeDOperationResult> {
  if (operation.kind === 'generate') {
    const { topology, image } = operation;
    return generation.generate({ ...request, viewMode: 'single', topology, images: { image } });
  }
  const { output, messageId } = operation.model;
  if (operation.kind === 'remesh') {
    const { topology, faceLimit } = operation;
    return generation.remesh({ ...request, input: output.url, topology, faceLimit });
  }
  if (operation.kind === 'texture') {
    const { image, pbr } = operation;
    return generation.texture({ ...request, input: output.url, referenceType: 'single', images: { image }, pbr });
  }
  if (messageId === null) return Promise.reject(new Error(NOT_LINKED));
  const source = { ...request, sourceMessageId: messageId };
  switch (operation.kind) {
    case 'rig': {
      const { versionKey, rigType } = operation;
      return generation.autoRig({ ...source, versionKey, rigType });
    }
    case 'animation':
      return generation.animationRetarget({ ...source, animationIdentifier: operation.identifier });
    case 'download': {
      const { animationId, format, model } = operation;
      const animation = animationId === null ? {} : { animationIdentifier: animationId };
      return generation.convert({ ...source, ...animation, format, name: nameOfModel(model) });
    }
  }
}
