import { type ComponentType, useRef, useState } from 'react';
import { useRovingFocus } from '../../ui';
import { FixPanel } from '../cleanup/FixPanel';
import { SpriteExportPanel } from '../exports/SpriteExportPanel';
import { FramePanel } from '../panels/FramePanel';
import { MetaPanel } from '../panels/MetaPanel';
import { SpritePreviewPanel } from '../panels/SpritePreviewPanel';
import { QaPanel } from '../qa/QaPanel';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';

const panels: Readonly<Record<string, { label: string; Panel: ComponentType }>> = {
  frame: { label: 'Frame', Panel: FramePanel },
  fix: { label: 'Fix', Panel: FixPanel },
  meta: { label: 'Meta', Panel: MetaPanel },
  preview: { label: 'Preview', Panel: SpritePreviewPanel },
  qa: { label: 'QA', Panel: QaPanel },
  export: { label: 'Export', Panel: SpriteExportPanel },
};

export function SpriteRightPanel() {
  const [active, setActive] = useState('frame');
  const openIssues = SpriteEditorStore(({ qaIssues }) => qaIssues.filter(({ dismissed }) => !dismissed).length);
  const tabs = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(tabs, { orientation: 'both' });
  const { historyPanel } = SpriteEditorHostOptions;
  const all = historyPanel ? { ...panels, history: { label: 'History', Panel: historyPanel } } : panels;
  const Panel = all[active]?.Panel ?? FramePanel;
  return (
    <aside aria-label="Sprite tools" className="rightpanel">
      <div ref={tabs} role="tablist" aria-label="Sprite tools" className="rightpanel__tabs" {...roving}>
        {Object.entries(all).map(([id, { label }]) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === active}
            className="rightpanel__tab"
            onClick={() => setActive(id)}
          >
            {label}
            {id === 'qa' && openIssues > 0 && <span className="rightpanel__count">{openIssues}</span>}
          </button>
        ))}
      </div>
      {/* Another tab begins at its top. */}
      <div key={active} role="tabpanel" aria-label={all[active]?.label} className="rightpanel__body">
        <Panel />
      </div>
    </aside>
  );
}
