// The screens and dialogs of the other rooms, each in a chunk that is loaded on first use.
import { lazy } from 'react';

export const AuthScreen = lazy(async () => ({
  default: (await import('../account/signIn/AuthScreen')).AuthScreen,
}));
export const AccountScreen = lazy(async () => ({
  default: (await import('../account/pages/AccountScreen')).AccountScreen,
}));
export const SettingsScreen = lazy(async () => ({
  default: (await import('../account/pages/language/SettingsScreen')).SettingsScreen,
}));
export const PublicPageHost = lazy(async () => ({
  default: (await import('./main/PublicPageHost')).PublicPageHost,
}));

export const ProjectsScreen = lazy(async () => ({
  default: (await import('../projects/screens/lists/ProjectsScreen')).ProjectsScreen,
}));
export const RecentsScreen = lazy(async () => ({
  default: (await import('../projects/screens/lists/RecentsScreen')).RecentsScreen,
}));
export const ProjectWorkspaceScreen = lazy(async () => ({
  default: (await import('../projects/screens/workspace/ProjectWorkspaceScreen')).ProjectWorkspaceScreen,
}));
export const PluginLibraryPage = lazy(async () => ({
  default: (await import('../projects/library/PluginLibraryPage')).PluginLibraryPage,
}));
export const QueueScreen = lazy(async () => ({
  default: (await import('../projects/queue/QueueScreen')).QueueScreen,
}));

export const NewProjectDialog = lazy(async () => ({
  default: (await import('../projects/screens/dialogs/NewProjectDialog')).NewProjectDialog,
}));
export const ProjectDangerDialog = lazy(async () => ({
  default: (await import('../projects/screens/dialogs/ProjectDangerDialog')).ProjectDangerDialog,
}));
export const PluginStartDialog = lazy(async () => ({
  default: (await import('../projects/screens/lists/PluginStartDialog')).PluginStartDialog,
}));
