/*
 * Chooses which panel to render from the kind of the tab. The tab is split off from the other
 * props, and that remainder, the plugin's workspace props with the curation session work, goes on
 * whole to the input, export and history panels. The browser panel gets just a curation kind, and
 * the three placeholder panels get no props.
 */
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import type { ProductionTabSpec } from '../model/productionConfigs';
import type { CurationWork } from '../session/useCurationSession';
import { BrowserTab } from './BrowserTab';
import { CharacterPresetTab } from './CharacterPresetTab';
import { CurationHistoryTab } from './CurationHistoryTab';
import { CurationInputTab } from './CurationInputTab';
import { ExportTab } from './ExportTab';
import { LibraryTab } from './LibraryTab';
import { PipelineTab, PromptTab, ReferenceTab } from './placeholderTabs';

interface LeftTabContentProps extends PluginWorkspaceProps {
  tab: ProductionTabSpec;
  curation: CurationWork;
}

/** The panel of a tab, by its kind. */
export function LeftTabContent({ tab, ...workspace }: LeftTabContentProps) {
  switch (tab.kind) {
    case 'input':
      return <CurationInputTab tab={tab} {...workspace} />;
    case 'characterPreset':
      return <CharacterPresetTab tab={tab} />;
    case 'library':
      return <LibraryTab tab={tab} />;
    case 'browser':
      // A manifest may leave out curationKind; 'character' then stands in, so BrowserTab is given
      // a kind either way.
      return <BrowserTab tab={tab} curationKind={workspace.plugin.manifest.curationKind ?? 'character'} />;
    case 'export':
      return <ExportTab tab={tab} {...workspace} />;
    case 'history':
      return <CurationHistoryTab {...workspace} />;
    case 'reference':
      return <ReferenceTab />;
    case 'prompt':
      return <PromptTab />;
    case 'pipeline':
      return <PipelineTab />;
    default:
      return null;
  }
}
