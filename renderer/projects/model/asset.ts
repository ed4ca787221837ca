/*
 * Describes an asset's record and checks unknown values against it. `renamedField` runs before the
 * object schema sees the value.
 */
import { z } from 'zod';
import { ArtifactId, AssetId, ProjectId } from '../../core/ids';
import { Audit, JsonMap, NonEmptyText, OutputKind, PositiveInt, renamedField } from './recordValues';

/** An asset of the game, made from artifacts. */
export const Asset = z.preprocess(
  renamedField('originWorkChannelId', 'legacyOriginWorkChannelId'),
  z.object({
    schemaVersion: PositiveInt,
    id: AssetId,
    projectId: ProjectId,
    name: NonEmptyText,
    kind: OutputKind,
    sourceArtifactIds: z.array(ArtifactId).default([]),
    originPluginType: NonEmptyText.optional(),
    legacyOriginWorkChannelId: NonEmptyText.optional(),
    tags: z.array(z.string()).default([]),
    metadata: JsonMap.default({}),
    audit: Audit,
  }),
);
/**
 * Taken from the checked result, so fields with a default are always present in it.
 */
export type Asset = z.infer<typeof Asset>;

/**
 * Throws when a field is missing or wrong; absent lists and metadata come out empty.
 */
export function parseAsset(value: unknown): Asset {
  return Asset.parse(value);
}
