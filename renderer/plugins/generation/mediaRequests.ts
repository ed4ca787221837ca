import type { ApiMultipartForm } from '../../core/api/apiClient';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { MediaRequest } from '../inputs/mediaEndpoints';
import { mediaInputConfigs } from '../inputs/mediaInputConfigs';
import { buildPluginForm } from './pluginForm';

/** The server's ids of the project and of the plugin's work channel, as far as it has them. */
interface ServerIds {
  projectId: number | null | undefined;
  workChannelId: number | null | undefined;
}

/** Fails for a plugin that generates nothing, before anything is sent. */
export function generationEndpoint(pluginType: string) {
  const endpoint = rowOfPlugin(mediaInputConfigs, pluginType)?.endpoint;
  if (!endpoint) {
    throw new Error(
      `Plugin type "${pluginType}" has no backend execution endpoint yet (see docs/shared/api_gap_analysis_2026_07_07.md).`,
    );
  }
  return {
    path: endpoint.path,
    form: (request: MediaRequest, { projectId, workChannelId }: ServerIds): ApiMultipartForm =>
      buildPluginForm({ projectId, workChannelId, ...endpoint.fields(request) }),
  };
}
