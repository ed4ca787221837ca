import { z } from 'zod';
import { ArtifactId, ProjectId, RunRecordId } from '../../core/ids';
import { Audit, JsonMap, NonEmptyText, OutputKind, PositiveInt, renamedField } from './recordValues';

/** One saved output of a plugin. */
export const Artifact = z.preprocess(
  renamedField('workChannelId', 'legacyWorkChannelId'),
  z.object({
    schemaVersion: PositiveInt,
    id: ArtifactId,
    projectId: ProjectId,
    pluginType: NonEmptyText,
    legacyWorkChannelId: NonEmptyText.optional(),
    runRecordId: RunRecordId.optional(),
    /** The output field of the plugin that it fills, such as "result". */
    fieldKey: NonEmptyText,
    kind: OutputKind,
    label: NonEmptyText,
    /** The saved file, or the source's address when nothing was written. */
    ref: z.object({ type: z.enum(['mock', 'local_path', 'remote_url']), value: z.string() }),
    /** `downloadDirectory`, `sourceUrl`, `fileName` and the caller's own keys, by which outputs find their files. */
    metadata: JsonMap.default({}),
    audit: Audit,
  }),
);
export type Artifact = z.infer<typeof Artifact>;

export function parseArtifact(value: unknown): Artifact {
  return Artifact.parse(value);
}
