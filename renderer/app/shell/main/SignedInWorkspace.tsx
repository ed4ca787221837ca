/*
 * Chooses the screen for the current route and keeps the shared dialogs mounted beside it. Only
 * the inner component subscribes to the route, so a change of screen does not remount the dialogs.
 */
import type { ReactNode } from 'react';
import { LegacyWorkChannelRoute } from '../../../plugins/workspaces/LegacyWorkChannelRoute';
import { NavigationStore } from '../../core/routes/navigationStore';
import {
  NewProjectDialog,
  PluginLibraryPage,
  PluginStartDialog,
  ProjectDangerDialog,
  ProjectsScreen,
  ProjectWorkspaceScreen,
  QueueScreen,
  RecentsScreen,
} from '../pendingScreens';
import { CodeUnsavedChangesPrompt } from '../prompts/CodeUnsavedChangesPrompt';
import { SpriteDiscardDialog } from '../prompts/SpriteDiscardDialog';

/** The main area of somebody who is signed in, with the dialogs that open from anywhere in it. */
export function SignedInWorkspace({ home }: { home: ReactNode }) {
  // The dialogs get no props from here, so what opens them has to reach them by another way, such
  // as a store.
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
  // The name decides which other fields the route has, so each case may read only its own.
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
        />
      );
    case 'global':
      // A global section other than the library shows the queue.
      return route.section === 'library' ? <PluginLibraryPage /> : <QueueScreen />;
    case 'recents':
      return <RecentsScreen />;
    default:
      // A route name without a case of its own ends at the projects, so a new one needs a case
      // above.
      return <ProjectsScreen />;
  }
}
