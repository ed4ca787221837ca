import { Braces, Film, Images, LayoutGrid, LoaderCircle, type LucideIcon } from 'lucide-react';
import { useState } from 'react';
import { useUiText } from '../../text';
import { Button, ChoiceBar, failureText, JoinedAction, JoinedList } from '../../ui';
import { CheckField } from '../controls/CheckField';
import { NumberField, wholeNumber } from '../controls/NumberField';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import type { ExportSettings, SpriteProject } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import {
  exportApng,
  exportMetadataOnly,
  exportPngSequence,
  exportSpritePackage,
  exportSpriteSheet,
} from './spriteExports';

interface ExportAction {
  /** As the status line calls it. */
  name: string;
  label: string;
  busyLabel?: string;
  run(project: SpriteProject): Promise<void>;
}

const listedActions: readonly (ExportAction & { icon: LucideIcon })[] = [
  { name: 'APNG', label: 'APNG animation (.png)', busyLabel: 'Encoding…', icon: Film, run: exportApng },
  { name: 'PNG sequence', label: 'PNG sequence (.zip)', busyLabel: 'Packing…', icon: Images, run: exportPngSequence },
  {
    name: 'sprite sheet',
    label: 'Sprite sheet (.png + .json)',
    busyLabel: 'Composing…',
    icon: LayoutGrid,
    run: exportSpriteSheet,
  },
  { name: 'metadata', label: 'Metadata only (.json)', icon: Braces, run: exportMetadataOnly },
];

const packageAction: ExportAction = {
  name: 'package',
  label: 'Full package (.zip)',
  busyLabel: 'Building…',
  run: exportSpritePackage,
};

/** The Export tab: how sheets are laid out, and the files that leave the editor. */
export function SpriteExportPanel() {
  const text = useUiText();
  const settings = SpriteEditorStore(({ project }) => project?.exportSettings);
  if (!settings) return <PanelSection>{text('Load a sprite to export.')}</PanelSection>;
  return (
    <>
      <SheetSettings settings={settings} />
      <ExportActions />
    </>
  );
}

function SheetSettings({ settings }: { settings: ExportSettings }) {
  const text = useUiText();
  const { setExportSettings } = SpriteEditorStore.getState();
  return (
    <PanelSection title={text('Sprite sheet layout')}>
      <ChoiceBar
        label={text('Sprite sheet layout')}
        options={[
          { value: 'horizontal', label: 'Row' },
          { value: 'vertical', label: 'Column' },
          { value: 'grid', label: 'Grid' },
        ]}
        value={settings.sheetLayout}
        onChange={(sheetLayout) => setExportSettings({ sheetLayout })}
      />
      {settings.sheetLayout === 'grid' && (
        <NumberField
          label={text('Columns (0 = auto near-square)')}
          value={settings.columns}
          min={0}
          max={64}
          onType={(typed) => setExportSettings({ columns: wholeNumber(typed, 0) })}
        />
      )}
      <NumberField
        label={text('Padding between frames (px)')}
        value={settings.padding}
        min={0}
        max={64}
        onType={(typed) => setExportSettings({ padding: Math.max(0, wholeNumber(typed, 0)) })}
      />
      <CheckField
        label={text('Trim transparent bounds (trim offsets recorded in metadata)')}
        checked={settings.trimTransparent}
        onChange={(trimTransparent) => setExportSettings({ trimTransparent })}
      />
      <div className="flex items-center justify-between gap-3">
        {text('Scale')}
        <ChoiceBar
          label={text('Scale')}
          options={([1, 2, 4] as const).map((value) => ({ value, label: `${value}×` }))}
          value={settings.scale}
          onChange={(scale) => setExportSettings({ scale })}
        />
      </div>
      <PanelHint>{text('Upscaling is nearest-neighbor — pixel art stays crisp.')}</PanelHint>
    </PanelSection>
  );
}

function ExportActions() {
  const text = useUiText();
  const [running, setRunning] = useState<ExportAction | null>(null);

  const start = async (action: ExportAction) => {
    const { project, setStatus } = SpriteEditorStore.getState();
    if (!project) return;
    setRunning(action);
    try {
      await action.run(project);
      setStatus(`Exported ${action.name}.`);
    } catch (error) {
      setStatus(`Export failed: ${failureText(error)}`);
    } finally {
      setRunning(null);
    }
  };

  return (
    <PanelSection title={text('Export')}>
      <JoinedList label={text('Export')}>
        {listedActions.map((action) => {
          const busy = running === action;
          const Icon = busy ? LoaderCircle : action.icon;
          return (
            <JoinedAction
              key={action.name}
              icon={<Icon aria-hidden className={busy ? 'motion-safe:animate-spin' : undefined} />}
              disabled={running !== null}
              onClick={() => start(action)}
            >
              {(busy && action.busyLabel) || text(action.label)}
            </JoinedAction>
          );
        })}
      </JoinedList>
      <Button
        size="sm"
        disabled={running !== null}
        busy={running === packageAction}
        busyLabel={packageAction.busyLabel}
        onClick={() => start(packageAction)}
      >
        {packageAction.label}
      </Button>
      <PanelHint>
        {text('Metadata JSON is engine-agnostic: frame rects, durations, pivot, sockets, hitboxes and events.')}
      </PanelHint>
    </PanelSection>
  );
}
