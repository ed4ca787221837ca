// Below the editor: the terminals of the code folder, and what the project's other plugins made for it.
import { type ComponentType, type ReactNode, useEffect, useId, useState } from 'react';
import { useTranslation } from '../../text';
import { lazyWorkspace, Spinner, UnderlinedTabs, usesMouse } from '../../ui';
import type { ProjectAsset } from '../model/projectAsset';
import { CommandTerminalPanel } from '../terminal/CommandTerminalPanel';
import { ptyClient } from '../terminal/ptyClient';
import type { PtySessions } from '../terminal/ptySessions';
import type { ModelViewProps } from './AssetPreviewDialog';
import { ProjectAssetBrowser } from './ProjectAssetBrowser';
import './assets.css';

type BottomTab = 'terminal' | 'assets';

export interface BottomPanelProps {
  headerActions?: ReactNode;
  /** Takes the full height. */
  fill?: boolean;
  tab?: BottomTab;
  onTabChange?(tab: BottomTab): void;
  rootPath: string;
  /** Makes sure that the code folder is there. Keep it referentially stable: a new function restarts the terminals. */
  prepareRoot(): Promise<void>;
  terminals: PtySessions;
  height?: number;
  /** The code folder lies on the disk. */
  live: boolean;
  assets: readonly ProjectAsset[];
  assetsLoading: boolean;
  /** Loads the older ones too; absent when all are there. */
  onSeekAssets?(): void;
  assetsError?: string | null;
  /** The folder that assets are copied into. */
  assetTargetName: string;
  /** Gives the copy's path, or nothing when there is none; `force` makes another copy. */
  onAddAsset(assetId: string, force: boolean): Promise<string | null | undefined>;
  /** Earlier copies in that folder, by the assets' ids. */
  addedAssetPaths: Readonly<Record<string, string>>;
  Viewport3D?: ComponentType<ModelViewProps>;
}

const DEFAULT_HEIGHT = 220;

/** The emulator is large, and not every computer has shells for it. */
const PtyTerminalPanel = lazyWorkspace(
  async () => (await import('../terminal/PtyTerminalPanel')).PtyTerminalPanel,
  <Waiting text="code.loadingEditor" />,
);

export function BottomPanel({ rootPath, prepareRoot, terminals, live, ...props }: BottomPanelProps) {
  const { t } = useTranslation();
  const panelId = useId();
  const [ownTab, setOwnTab] = useState<BottomTab>('terminal');
  const tab = (props.tab ?? ownTab) === 'assets' ? 'assets' : 'terminal';

  return (
    <section className="bottom-panel" style={props.fill ? { flex: 1 } : { height: props.height ?? DEFAULT_HEIGHT }}>
      <header className="bottom-panel__head">
        <UnderlinedTabs
          label={`${t('code.tabTerminal')} / ${t('code.tabAssets')}`}
          tabs={[
            { id: 'terminal', label: t('code.tabTerminal') },
            { id: 'assets', label: t('code.tabAssets') },
          ]}
          value={tab}
          controls={panelId}
          onSelect={(next) => {
            setOwnTab(next);
            props.onTabChange?.(next);
            if (next === 'terminal' && usesMouse()) terminals.use();
          }}
        />
        <div className="ml-auto flex flex-none items-center gap-1">{props.headerActions}</div>
      </header>
      {/* Both stay mounted: a terminal goes on while somebody looks for assets. */}
      <div id={tab === 'terminal' ? panelId : undefined} className="bottom-panel__body" hidden={tab !== 'terminal'}>
        <TerminalPanel key={rootPath} rootPath={rootPath} live={live} prepareRoot={prepareRoot} terminals={terminals} />
      </div>
      <div id={tab === 'assets' ? panelId : undefined} className="bottom-panel__body" hidden={tab !== 'assets'}>
        <ProjectAssetBrowser
          key={`${rootPath}:${props.assetTargetName}`}
          assets={props.assets}
          addedPaths={props.addedAssetPaths}
          loading={props.assetsLoading}
          onSeek={props.onSeekAssets}
          live={live}
          targetName={props.assetTargetName}
          onAdd={props.onAddAsset}
          error={props.assetsError}
          Viewport3D={props.Viewport3D}
        />
      </div>
    </section>
  );
}

type TerminalPanelProps = Pick<BottomPanelProps, 'rootPath' | 'live' | 'prepareRoot' | 'terminals'>;

function TerminalPanel({ live, terminals, ...place }: TerminalPanelProps) {
  const [hasPty, setHasPty] = useState<boolean | null>(null);
  useEffect(() => {
    if (!live) return;
    let isCurrent = true;
    const show = (supported: boolean) => {
      if (isCurrent) setHasPty(supported);
    };
    ptyClient.capabilities().then(
      ({ supported }) => show(supported),
      () => show(false),
    );
    return () => {
      isCurrent = false;
    };
  }, [live]);
  if (live && hasPty === null) return <Waiting text="code.connecting" />;
  return live && hasPty ? <PtyTerminalPanel terminals={terminals} /> : <CommandTerminalPanel live={live} {...place} />;
}

function Waiting({ text }: { text: 'code.loadingEditor' | 'code.connecting' }) {
  const { t } = useTranslation();
  return (
    <div className="m-auto flex items-center gap-2 text-muted">
      <Spinner label={t(text)} />
      <span aria-hidden>{t(text)}</span>
    </div>
  );
}
