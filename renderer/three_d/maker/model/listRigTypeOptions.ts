import type { ThreeDGeneration } from '../../../plugins/threeD/threeDGeneration';
import { RIG_TYPE_LABELS } from './modelRules';

export interface RigTypeOption {
  type: string;
  versionKey: string;
  displayName: string;
}

/** Each type once, as the first active catalogue has it. */
export async function listRigTypeOptions(
  generation: Pick<ThreeDGeneration, 'listRigCatalogs'>,
): Promise<RigTypeOption[]> {
  const options = new Map<string, RigTypeOption>();
  for (const { status, versionKey, rigTypes } of await generation.listRigCatalogs()) {
    if (status !== 'active') continue;
    for (const { type, enabled } of rigTypes) {
      const displayName = RIG_TYPE_LABELS[type] ?? type;
      if (enabled && !options.has(type)) options.set(type, { type, versionKey, displayName });
    }
  }
  return [...options.values()];
}
