// The two places where the history of a project plugin stands: in the project's folder and on the server.
import type { QueryClient } from '@tanstack/react-query';
import type { AppServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { Project } from '../../projects/model/project';
import { mediaHistoryRevisionStore, ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { historyBindingsStore } from '../historyBindingsStore';
import { changeReading, forgetReading, readOnce } from './readOnce';

const keyOf = ({ projectId, pluginType, legacyWorkChannelId = '' }: GenerationContext) =>
  [projectId, pluginType, legacyWorkChannelId].join(':');

const projectData = () => ProjectDataRevisionStore.getState().revision;

export function readLocalHistory(
  queries: QueryClient,
  { mediaHistory }: Pick<AppServices, 'mediaHistory'>,
  context: GenerationContext,
): Promise<MediaHistoryEntry[]> {
  const version = `${mediaHistoryRevisionStore.getState().revision}:${projectData()}`;
  return readOnce(queries, `local:${keyOf(context)}`, version, () => mediaHistory.listEntries(context));
}

/** null while the server knows nothing of the plugin, or there is none. */
export async function readServerHistory(
  queries: QueryClient,
  { mediaGeneration, projects }: Pick<AppServices, 'mediaGeneration' | 'projects'>,
  context: GenerationContext,
): Promise<MediaHistoryEntry[] | null> {
  if (!mediaGeneration.listHistory) return null;
  const project = await projects.getById(context.projectId).catch(() => null);
  // Nobody sees what another account has read.
  const session = SessionStore.getState().sessionEpoch;
  const version = `${session}:${bindingsRevision(workspaceIds(project, context.pluginType))}:${projectData()}`;
  const read = async () => (await mediaGeneration.listHistory?.(context)) ?? null;
  return readOnce(queries, `server:${keyOf(context)}`, version, read);
}

/** What was deleted on the server since its history was read. */
export function dropFromServerHistory(
  queries: QueryClient,
  context: GenerationContext,
  entryIds: readonly string[],
): void {
  const gone = new Set(entryIds);
  const drop = (entries: MediaHistoryEntry[] | null) => entries?.filter(({ id }) => !gone.has(id)) ?? null;
  changeReading(queries, `server:${keyOf(context)}`, drop);
}

export function forgetServerHistory(queries: QueryClient, context: GenerationContext): void {
  forgetReading(queries, `server:${keyOf(context)}`);
}

/** The server's work channels of a project's plugin, or of all its plugins. */
export function workspaceIds(project: Project | null, pluginType?: string): number[] {
  const bindings = Object.entries(project?.pluginBindings ?? {});
  return bindings.flatMap(([type, { remoteWorkspaceId }]) =>
    remoteWorkspaceId && (!pluginType || type === pluginType) ? [remoteWorkspaceId] : [],
  );
}

/** Grows whenever the history of one of the work channels may have changed. */
export function bindingsRevision(workspaces: readonly number[], state = historyBindingsStore.getState()): number {
  return workspaces.reduce((sum, id) => sum + (state.workspaces[id] ?? 0), state.connectionRevision);
}
