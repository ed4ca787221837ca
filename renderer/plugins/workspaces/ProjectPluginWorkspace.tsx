/*
 * Finds a plugin with its project context and renders the layout component registered for the
 * plugin's layout type. A `plugin` prop gives both at once and switches the query off; without it
 * `findWorkspace` checks the project, loads the plugin and resolves the context. Either way the
 * layout receives the same `plugin` and `channel` props.
 */
import { useQuery } from '@tanstack/react-query';
import { type ComponentType, Suspense, useMemo } from 'react';
import { type AppServices, useServices } from '../../core/services';
import type { PluginDefinition, WorkspaceLayoutType } from '../../projects/model/pluginDefinition';
import type { WorkChannel } from '../../projects/model/workChannel';
import {
  buildProjectPluginContext,
  type PluginWorkspaceProps,
  resolveProjectPluginContext,
} from './projectPluginContext';
import { WorkspaceLoading } from './WorkspaceLoading';
import { WorkspaceNotFound } from './WorkspaceNotFound';

export type WorkspaceLayouts = Readonly<Record<WorkspaceLayoutType, ComponentType<PluginWorkspaceProps>>>;

interface ProjectPluginWorkspaceProps {
  projectId: string;
  pluginType: string;
  /** Looked up unless the caller has it. */
  plugin?: PluginDefinition;
  /** The project's older work channel of the plugin. */
  legacyChannel?: WorkChannel;
  /** Some lie in rooms above this one, so the shell hands them in. */
  layouts: WorkspaceLayouts;
}

/** The workspace of one plugin of a project. */
export function ProjectPluginWorkspace({
  projectId,
  pluginType,
  plugin,
  legacyChannel,
  layouts,
}: ProjectPluginWorkspaceProps) {
  const services = useServices();
  // Ready on the first render when the caller has the plugin. The memo keeps `channel` the same
  // object until an input changes.
  const given = useMemo(
    () => plugin && { plugin, channel: buildProjectPluginContext(projectId, plugin, legacyChannel) },
    [projectId, plugin, legacyChannel],
  );
  const found = useQuery({
    queryKey: ['project-plugin-workspace', projectId, pluginType, legacyChannel?.id ?? null],
    // The context is built from the channel, so the channel's id is part of the key, with null for
    // none.
    queryFn: () => findWorkspace(services, projectId, pluginType, legacyChannel),
    enabled: !plugin,
    retry: false,
  });

  const workspace = given ?? found.data;
  // A failed lookup is no longer pending and has no data, so an error from `findWorkspace` ends on
  // the not-found page.
  if (!workspace) return found.isPending ? <WorkspaceLoading /> : <WorkspaceNotFound projectId={projectId} />;
  const Workspace = layouts[workspace.plugin.manifest.workspaceLayoutType];
  return (
    <Suspense fallback={<WorkspaceLoading />}>
      <Workspace {...workspace} />
    </Suspense>
  );
}

async function findWorkspace(
  services: AppServices,
  projectId: string,
  pluginType: string,
  legacyChannel: WorkChannel | undefined,
): Promise<PluginWorkspaceProps> {
  if (!(await services.projects.getById(projectId))) throw new Error('Project was not found.');
  const plugin = await services.plugins.getByPluginType(pluginType);
  if (!plugin) throw new Error('Project plugin was not found.');
  // Throws for a disabled plugin too, which then shows as not found.
  const channel = await resolveProjectPluginContext(services, { projectId, pluginType, legacyChannel });
  return { plugin, channel };
}
