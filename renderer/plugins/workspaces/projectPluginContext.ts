import type { AppServices } from '../../core/services';
import type { InputMode, PluginCategory, PluginDefinition } from '../../projects/model/pluginDefinition';
import type { WorkChannel } from '../../projects/model/workChannel';

/** One plugin of one project. */
export interface ProjectPluginContext {
  /** Names the project's plugin in one text: the key of everything that a workspace keeps. */
  scopeKey: string;
  projectId: string;
  pluginType: string;
  category: PluginCategory;
  name: string;
  inputMode: InputMode;
  /** Legacy data from a work channel of the plugin, where the project has one. */
  legacyWorkChannelId?: string;
  legacyRemotePluginKey?: string;
  legacyCodeSource?: WorkChannel['codeSource'];
  legacyStatus?: WorkChannel['status'];
  legacyAudit?: WorkChannel['audit'];
  legacyRunRecords?: WorkChannel['runRecords'];
  legacySelectedArtifactIds?: WorkChannel['selectedArtifactIds'];
}

/** All that a workspace receives; anything else it takes from the services. */
export interface PluginWorkspaceProps {
  channel: ProjectPluginContext;
  plugin: PluginDefinition;
}

export function buildProjectPluginContext(
  projectId: string,
  { pluginType, category, displayName, manifest }: PluginDefinition,
  legacyChannel?: WorkChannel,
): ProjectPluginContext {
  const inputMode = legacyChannel?.inputMode ?? manifest.supportedInputModes[0];
  if (!inputMode) throw new Error(`${displayName} has no supported input mode.`);
  return {
    scopeKey: `${projectId}:${pluginType}`,
    projectId,
    pluginType,
    category,
    name: legacyChannel?.name ?? displayName,
    inputMode,
    ...(legacyChannel && {
      legacyWorkChannelId: legacyChannel.id,
      legacyRemotePluginKey: legacyChannel.remotePluginKey,
      legacyCodeSource: legacyChannel.codeSource,
      legacyStatus: legacyChannel.status,
      legacyAudit: legacyChannel.audit,
      legacyRunRecords: legacyChannel.runRecords,
      legacySelectedArtifactIds: legacyChannel.selectedArtifactIds,
    }),
  };
}

interface ProjectPlugin {
  projectId: string;
  pluginType: string;
  legacyChannel?: WorkChannel;
}

/** Fails for a plugin that the project can't use. */
export async function resolveProjectPluginContext(
  { plugins, workChannels }: Pick<AppServices, 'plugins' | 'workChannels'>,
  { projectId, pluginType, legacyChannel }: ProjectPlugin,
): Promise<ProjectPluginContext> {
  const plugin = await plugins.getByPluginType(pluginType);
  if (!plugin || plugin.availability === 'disabled') {
    throw new Error('This plugin is not available for the project.');
  }
  const findChannel = async () =>
    (await workChannels.listByProject(projectId)).find((channel) => channel.pluginType === pluginType);
  return buildProjectPluginContext(projectId, plugin, legacyChannel ?? (await findChannel()));
}
