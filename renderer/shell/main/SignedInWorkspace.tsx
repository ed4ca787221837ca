import { type ReactNode, Suspense } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { LegacyWorkChannelRoute } from '../../plugins/workspaces/LegacyWorkChannelRoute';
import { LoadingPage } from '../LoadingPage';
import { CodeUnsavedChangesPrompt } from '../prompts/CodeUnsavedChangesPrompt';
import { SpriteDiscardDialog } from '../prompts/SpriteDiscardDialog';
import {
  NewProjectDialog,
  PluginLibraryPage,
  PluginStartDialog,
  ProjectDangerDialog,
  ProjectsScreen,
  ProjectWorkspaceScreen,
  QueueScreen,
  RecentsScreen,
} from '../screens';
import { HostedPluginWorkspace } from './HostedPluginWorkspace';

/** The main area of somebody who is signed in, with the dialogs that open from anywhere in it. */
export function SignedInWorkspace({ home }: { home: ReactNode }) {
  return (
    <>
      <Suspense fallback={<LoadingPage />}>
        <RouteScreen home={home} />
      </Suspense>
      <Suspense>
        <NewProjectDialog />
        <PluginStartDialog />
        <ProjectDangerDialog />
      </Suspense>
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
