import { ProjectPluginWorkspace } from '../../plugins/workspaces/ProjectPluginWorkspace';
import { PresentationProvider } from '../../plugins/workspaces/presentation';
import type { HostedPluginWorkspaceProps } from '../../projects/screens/workspace/ProjectWorkspaceScreen';
import { WorkspaceBoundary } from '../../ui';
import { workspaceLayoutRegistry } from './workspaceLayoutRegistry';

/** What the project's screen shows below its tabs. */
export function HostedPluginWorkspace({ pluginSelector, ...workspace }: HostedPluginWorkspaceProps) {
  return (
    <PresentationProvider pluginSelector={pluginSelector}>
      <WorkspaceBoundary scopeKey={`${workspace.projectId}:${workspace.pluginType}`}>
        <ProjectPluginWorkspace {...workspace} layouts={workspaceLayoutRegistry} />
      </WorkspaceBoundary>
    </PresentationProvider>
  );
}
