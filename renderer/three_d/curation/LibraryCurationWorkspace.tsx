// A character, a prop or a scene, put together from the 3D library: described, chosen piece by piece, and exported.
import './curation.css';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { loadTexts } from '../../text';
import { useConfigLabel } from '../kit/configLabels';
import { ProductionWorkspaceShell } from '../kit/ProductionWorkspaceShell';
import { EmptyViewport } from './EmptyViewport';
import { getProductionConfig } from './model/productionConfigs';
import { CurationLeftPanel } from './panels/CurationLeftPanel';
import { useCurationSession } from './session/useCurationSession';

// The module is ready only when these texts are, so whoever imports it can't draw the workspace
// before them. Both rooms then count as open, and later language switches load them too.
await loadTexts('threeD', 'media');

export function LibraryCurationWorkspace({ channel, plugin }: PluginWorkspaceProps) {
  const translate = useConfigLabel();
  // The plugin's type decides the labels, tabs and export options.
  const config = getProductionConfig(channel.pluginType);
  // The panel and the 3D view share this one session. Its `previewUrl` decides the view: with a
  // URL the shell gets the model, without one the empty floor.
  const curation = useCurationSession(channel);
  return (
    <ProductionWorkspaceShell
      workspaceBar={<WorkspaceBar channel={channel} />}
      model={config.curationKind}
      modelUrl={curation.previewUrl ?? undefined}
      viewportLabel={translate(config.viewportLabel)}
      viewport={curation.previewUrl ? undefined : <EmptyViewport />}
      left={
        <CurationLeftPanel
          channel={channel}
          plugin={plugin}
          curation={curation}
          mainTabs={config.mainTabs}
          exportConfig={config.export}
        />
      }
    />
  );
}
