import { type ReactNode, useEffect } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { LegacyWorkChannelRoute } from '../../plugins/workspaces/LegacyWorkChannelRoute';
import { PluginLibraryPage } from '../../projects/library/PluginLibraryPage';
import { QueueScreen } from '../../projects/queue/QueueScreen';
import { NewProjectDialog } from '../../projects/screens/dialogs/NewProjectDialog';
import { ProjectDangerDialog } from '../../projects/screens/dialogs/ProjectDangerDialog';
import { PluginStartDialog } from '../../projects/screens/lists/PluginStartDialog';
import { ProjectsScreen } from '../../projects/screens/lists/ProjectsScreen';
import { RecentsScreen } from '../../projects/screens/lists/RecentsScreen';
import { ProjectWorkspaceScreen } from '../../projects/screens/workspace/ProjectWorkspaceScreen';
import { preloadWorkspaces } from '../../ui';
import { CodeUnsavedChangesPrompt } from '../prompts/CodeUnsavedChangesPrompt';
import { SpriteDiscardDialog } from '../prompts/SpriteDiscardDialog';
import { HostedPluginWorkspace } from './HostedPluginWorkspace';

/** The main area of somebody who is signed in, with the dialogs that open from anywhere in it. */
export function SignedInWorkspace({ home }: { home: ReactNode }) {
  useEffect(() => void preloadWorkspaces(), []);
  return (
    <>
      <RouteScreen home={home} />
      <NewProjectDialog />
      <PluginStartDialog />
      <ProjectDangerDialog />
      <CodeUnsavedChangesPrompt />
      <SpriteDiscardDialog />
    </>
  );
}

function RouteScreen({ home }: { home: ReactNode }) {
  const route = NavigationStore((state) => state.route);
  switch (route.name) {
    case 'home':
      return home;
    case 'workchannel':
      return <LegacyWorkChannelRoute projectId={route.projectId} workChannelId={route.workChannelId} />;
    case 'project':
      return (
        <ProjectWorkspaceScreen
          projectId={route.projectId}
          workspaceTab={route.workspaceTab}
          pluginType={route.pluginType}
          settings={route.tab === 'settings'}
          PluginWorkspace={HostedPluginWorkspace}
        />
      );
    case 'global':
      return route.section === 'library' ? <PluginLibraryPage /> : <QueueScreen />;
    case 'recents':
      return <RecentsScreen />;
    default:
      return <ProjectsScreen />;
  }
}
