/*
 * Resolves a work channel id to a plugin type and redirects to that plugin in the project. The
 * project's channels are loaded, the match is picked during render, and an effect then navigates.
 * Without a match it shows loading text first and the not-found page afterwards.
 */
import { useEffect } from 'react';
import { replacingEntry } from '../../core/routes/navigateTo';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import { useTranslation } from '../../text';
import { WorkspaceNotFound } from './WorkspaceNotFound';

interface LegacyWorkChannelRouteProps {
  projectId: string;
  workChannelId: string;
}

/** Older addresses name a work channel. They lead on to its plugin in the project. */
export function LegacyWorkChannelRoute({ projectId, workChannelId }: LegacyWorkChannelRouteProps) {
  const { t } = useTranslation();
  const { workChannels } = useServices();
  const { data: channels, loading } = useLegacyAsyncData(
    () => workChannels.listByProject(projectId),
    [workChannels, projectId],
  );
  const channel = channels?.find((one) => one.id === workChannelId && one.projectId === projectId);
  const pluginType = channel?.pluginType;

  useEffect(() => {
    // Navigating changes a store, so it waits for the effect instead of running during render.
    if (pluginType) replacingEntry(() => NavigationStore.getState().openProjectPlugin(projectId, pluginType));
  }, [projectId, pluginType]);

  // Draws nothing between the match and the redirect.
  if (pluginType) return null;
  return loading ? <p className="text-muted">{t('common.loading')}</p> : <WorkspaceNotFound projectId={projectId} />;
}
