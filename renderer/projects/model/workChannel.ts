import { z } from 'zod';
import { ArtifactId, createId, FolderId, ProjectId, RunRecordId, WorkChannelId } from '../../core/ids';
import { InputMode, PluginCategory } from './pluginDefinition';
import { Audit, IsoDateTime, JsonMap, NonEmptyText, newAudit, PositiveInt, touched, upgradeWith } from './recordValues';

/** Where the code of a code channel lies: in the project's own folder, or in one outside. */
const CodeSource = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('quorvel_project') }),
  z.object({ kind: z.literal('linked_folder'), path: z.string().trim().min(1) }),
]);
type CodeSource = z.infer<typeof CodeSource>;

/** One run in a work channel. Legacy records: they are shown, but no longer written. */
export const RunRecord = z.object({
  id: RunRecordId,
  status: z.enum(['pending', 'running', 'completed', 'failed']),
  startedAt: IsoDateTime,
  finishedAt: IsoDateTime.optional(),
  params: JsonMap.default({}),
  producedArtifactIds: z.array(ArtifactId).default([]),
});
export type RunRecord = z.infer<typeof RunRecord>;

export const WORK_CHANNEL_VERSION = 2;

/** The work of one plugin inside a project. */
export const WorkChannel = z.preprocess(
  upgradeWith(upgradeWorkChannel),
  z
    .object({
      schemaVersion: PositiveInt,
      id: WorkChannelId,
      projectId: ProjectId,
      /** null at the project's root. */
      folderId: FolderId.nullable(),
      name: NonEmptyText,
      category: PluginCategory,
      pluginType: NonEmptyText,
      inputMode: InputMode,
      status: z.enum(['draft', 'active', 'archived']),
      /** Every code channel has one, and no other. */
      codeSource: CodeSource.optional(),
      /** The channel's directory below the project's root. */
      channelMirrorPath: NonEmptyText.optional(),
      /** The work channel on the server, and the server's name for its plugin. */
      remoteWorkspaceId: PositiveInt.optional(),
      remotePluginKey: NonEmptyText.optional(),
      runRecords: z.array(RunRecord).default([]),
      selectedArtifactIds: z.array(ArtifactId).default([]),
      audit: Audit,
    })
    .refine(({ category, codeSource }) => category === 'code' || codeSource === undefined, {
      path: ['codeSource'],
      message: 'Only code WorkChannels can define a code source.',
    }),
);
export type WorkChannel = z.infer<typeof WorkChannel>;

function upgradeWorkChannel({
  localProjectRoot,
  diskPath,
  ...channel
}: Record<string, unknown>): Record<string, unknown> {
  if (channel.category === 'code' && channel.codeSource === undefined) {
    const path = filledText(localProjectRoot);
    channel.codeSource = path ? { kind: 'linked_folder', path } : { kind: 'quorvel_project' };
  }
  if (channel.channelMirrorPath === undefined) channel.channelMirrorPath = filledText(diskPath);
  if (channel.schemaVersion === 1) channel.schemaVersion = WORK_CHANNEL_VERSION;
  return channel;
}

function filledText(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined;
}

export function parseWorkChannel(value: unknown): WorkChannel {
  return WorkChannel.parse(value);
}

export interface NewWorkChannel {
  projectId: string;
  folderId: string | null;
  name: string;
  category: PluginCategory;
  pluginType: string;
  inputMode: InputMode;
  /** Counts for code channels only. */
  codeSource?: CodeSource;
}

export function createWorkChannelRecord({ name, codeSource, ...given }: NewWorkChannel): WorkChannel {
  return parseWorkChannel({
    ...given,
    schemaVersion: WORK_CHANNEL_VERSION,
    id: createId('wc'),
    name: name.trim(),
    status: 'draft',
    codeSource: given.category === 'code' ? codeSource : undefined,
    audit: newAudit(),
  });
}

export function withRemoteWorkspace(
  channel: WorkChannel,
  remoteWorkspaceId: number,
  remotePluginKey?: string,
): WorkChannel {
  return parseWorkChannel({
    ...channel,
    remoteWorkspaceId,
    remotePluginKey: remotePluginKey || channel.remotePluginKey,
    audit: touched(channel.audit),
  });
}

/** For a channel whose side on the server is gone. */
export function withoutRemoteWorkspace({ remoteWorkspaceId: _1, remotePluginKey: _2, ...channel }: WorkChannel) {
  return parseWorkChannel({ ...channel, audit: touched(channel.audit) });
}
