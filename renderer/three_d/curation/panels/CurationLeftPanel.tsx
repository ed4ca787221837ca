import { History, Package, WandSparkles } from 'lucide-react';
import { useState } from 'react';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import { useTranslation } from '../../../text';
import { Rail, ScrollStrip } from '../../../ui';
import { useConfigLabel } from '../../kit/configLabels';
import type { ProductionExportConfig, ProductionTabSpec } from '../model/productionConfigs';
import type { CurationWork } from '../session/useCurationSession';
import { LeftTabContent } from './LeftTabContent';

type View = 'create' | 'history' | 'export';

interface CurationLeftPanelProps extends PluginWorkspaceProps {
  /** Of the view in which things are put together. */
  mainTabs: readonly ProductionTabSpec[];
  exportConfig: ProductionExportConfig;
  curation: CurationWork;
}

export function CurationLeftPanel({ mainTabs, exportConfig, ...workspace }: CurationLeftPanelProps) {
  const { t } = useTranslation();
  const translate = useConfigLabel();
  const [view, setView] = useState<View>('create');
  const [chosen, setChosen] = useState(mainTabs[0]?.id ?? 'input');
  // Another plugin may open in this panel, with other tabs.
  const mainTab = mainTabs.find(({ id }) => id === chosen) ?? mainTabs[0];
  const labels = {
    create: t('production.tabCreate'),
    history: t('production.tabHistory'),
    export: t('production.tabExport'),
  };
  const shown: Record<View, ProductionTabSpec | undefined> = {
    create: mainTab,
    history: { id: 'history', label: labels.history, kind: 'history' },
    export: { id: 'export', label: labels.export, kind: 'export', export: exportConfig },
  };
  const tab = shown[view];

  return (
    <>
      <div className="production__panel">
        <header className="curation-head">
          {view === 'create' ? (
            <ScrollStrip
              className="curation-strip"
              activeKey={mainTab?.id ?? ''}
              previousLabel={t('production.scrollTabsLeft')}
              nextLabel={t('production.scrollTabsRight')}
              step={160}
            >
              {mainTabs.map(({ id, label }) => (
                <button key={id} type="button" aria-pressed={id === mainTab?.id} onClick={() => setChosen(id)}>
                  {translate(label)}
                </button>
              ))}
            </ScrollStrip>
          ) : (
            <h2>{labels[view]}</h2>
          )}
        </header>
        {/* What is typed and chosen in a tab belongs to its plugin. */}
        {tab && <LeftTabContent key={`${workspace.channel.scopeKey} ${view} ${tab.id}`} tab={tab} {...workspace} />}
      </div>
      <Rail<View>
        named
        label={t('production.leftPanelViewsAria')}
        value={view}
        onSelect={setView}
        items={[
          { id: 'create', label: labels.create, icon: <WandSparkles aria-hidden /> },
          { id: 'history', label: labels.history, icon: <History aria-hidden /> },
          { id: 'export', label: labels.export, icon: <Package aria-hidden /> },
        ]}
      />
    </>
  );
}
