// What the service says of 3D models: its history, its converted files, its rigs and its animations. The history is read
// as far as it can be understood, so that one odd field never hides a model that people have paid for.
import { z } from 'zod';
import { fieldOr, optionalField } from '../../core/api/optionalField';
import { isOutcome } from '../generation/correlation';

const text = z.string().catch('');
const optionalText = z.string().optional().catch(undefined);
const optionalNumber = z.number().optional().catch(undefined);

/** A record by name, without its invalid entries. */
const recordOf = <T extends z.ZodType>(value: T) =>
  z
    .record(z.string(), z.unknown())
    .transform((given) =>
      Object.fromEntries(
        Object.entries(given).flatMap(([name, one]): [string, z.infer<T>][] => {
          const { success, data } = value.safeParse(one);
          return success ? [[name, data]] : [];
        }),
      ),
    )
    .catch({});

const ResultStatus = z.enum(['pending', 'running', 'completed', 'failed']).catch('pending');

/** The model in another file format. */
const ConvertedResult = z.object({
  status: ResultStatus,
  requested_format: text,
  result: optionalText,
  result_format: optionalText,
  task_id: optionalText,
  with_animation: z.boolean().optional().catch(undefined),
});

/** By format; an animation's name may follow after ":". Older ones are just the address. */
const ConvertedResults = recordOf(z.union([z.string(), ConvertedResult]));

const ThreeDAnimationResult = z.object({
  status: ResultStatus,
  task_id: optionalText,
  asset_state: optionalText,
  result: optionalText,
  result_format: optionalText,
  preview: optionalText,
  preview_format: optionalText,
  converted_results: ConvertedResults.optional(),
});

const PictureSet = z
  .object({
    type: z.enum(['single', 'multiview']).catch('single'),
    /** Addresses, by the side that they show. */
    images: recordOf(z.string()),
  })
  .optional()
  .catch(undefined);

const ThreeDContentFields = z.object({
  mode: text,
  topology: text,
  view_mode: text,
  thumbnailUrl: text,
  result_format: text,
  reference_type: text,
  result: text,
  preview: text,
  error: z
    .union([z.string(), z.object({ message: optionalField(z.string()) })])
    .optional()
    .catch(undefined),
  source_images: PictureSet,
  reference_images: PictureSet,
  converted_results: ConvertedResults,
  asset_state: z.enum(['static', 'rigged', 'animated']).optional().catch(undefined),
  task_id: optionalText,
  source_task_id: optionalText,
  version_key: optionalText,
  rig_type: optionalText,
  spec: optionalText,
  out_format: optionalText,
  source_message_id: optionalNumber,
  root_message_id: optionalNumber,
  /** By the animation's identifier. */
  animations: recordOf(ThreeDAnimationResult),
});
export const ThreeDHistoryContent = ThreeDContentFields.catch(() => ThreeDContentFields.parse({}));
export type ThreeDHistoryContent = z.infer<typeof ThreeDHistoryContent>;

/** A job that was cancelled has made nothing, like one that has failed. What can't be understood may still run. */
const HistoryStatus = z
  .string()
  .transform((status): string => (isOutcome(status) && status !== 'completed' ? 'failed' : status))
  .pipe(z.enum(['pending', 'completed', 'failed', 'error']))
  .catch('pending');

export const ThreeDHistoryItem = z
  .object({
    id: optionalField(z.number()),
    work_channel_message_id: optionalField(z.number()),
    status: HistoryStatus,
    createdAt: z.string(),
    role: z.enum(['user', 'assistant']).catch('assistant'),
    content: ThreeDHistoryContent,
  })
  .transform(({ id, work_channel_message_id, ...item }) => ({ id: work_channel_message_id ?? id ?? 0, ...item }));
export type ThreeDHistoryItem = z.infer<typeof ThreeDHistoryItem>;

export const ThreeDHistoryPage = z.object({
  items: z.array(ThreeDHistoryItem),
  nextCursor: z.number().nullable().catch(null),
  hasNext: z.boolean().catch(false),
});
export type ThreeDHistoryPage = z.infer<typeof ThreeDHistoryPage>;

/** The skeletons that a version of the rigging service can build. */
export const RigCatalog = z.object({
  id: z.number(),
  provider: z.string(),
  versionKey: z.string(),
  displayName: z.string(),
  status: z.string(),
  purpose: optionalField(z.string()),
  rigTypes: fieldOr(
    z.array(z.object({ type: z.string(), enabled: z.boolean(), purpose: optionalField(z.string()) })),
    [],
  ),
});
export type RigCatalog = z.infer<typeof RigCatalog>;

/** Servers differ in how they write the names of fields. */
function withCamelNames(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const renamed = Object.entries(value).map(([name, field]) => [
    name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase()),
    field,
  ]);
  return { ...Object.fromEntries(renamed), ...value };
}

const AnimationPreset = z
  .preprocess(withCamelNames, z.object({ identifier: z.string(), displayName: optionalText, previewUrl: optionalText }))
  .transform(({ displayName, ...preset }) => ({ ...preset, displayName: displayName ?? preset.identifier }));

const PresetCatalogFields = z.object({
  sourceMessageId: z.number().catch(0),
  rigVersionKey: text,
  presetVersionKey: text,
  rigType: text,
  categories: z.array(z.object({ category: z.string(), presets: fieldOr(z.array(AnimationPreset), []) })).catch([]),
});

/** The animations that a rigged model can take. */
export const AnimationPresetCatalog = z
  .preprocess(withCamelNames, PresetCatalogFields)
  .catch(() => PresetCatalogFields.parse({}));
export type AnimationPresetCatalog = z.infer<typeof AnimationPresetCatalog>;
