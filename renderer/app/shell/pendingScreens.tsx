/** Stand in until the rooms of the projects have these screens. */
import { useTranslation } from '../../text';
import type { WorkspaceTab } from '../core/appRoute';
import { EmptyState } from '../ui';

/**
 * One placeholder serves all the screens below, so the router can already use their names.
 */
function Pending() {
  const { t } = useTranslation();
  return <EmptyState title={t('availability.coming_soon')} />;
}

export const ProjectsScreen = Pending;
export const RecentsScreen = Pending;
export const QueueScreen = Pending;
/**
 * The props are ignored, but their types hold callers to what they must pass.
 */
export const PluginLibraryPage = (_: { onStart?: (pluginType: string) => void }) => <Pending />;
export const ProjectWorkspaceScreen = (_: {
  projectId: string;
  workspaceTab: WorkspaceTab;
  pluginType?: string;
  settings: boolean;
}) => <Pending />;
/**
 * The dialogs draw nothing, since they are mounted all the time and a placeholder would stay
 * visible.
 */
export const NewProjectDialog = () => null;
export const PluginStartDialog = () => null;
export const ProjectDangerDialog = () => null;
