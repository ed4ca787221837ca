import { X } from 'lucide-react';
import { formatNumber, getCurrentLanguage, useTranslation } from '../../text';
import { FilledSlider, IconButton } from '../../ui';
import type { ShadingMode } from './viewportOptions';

const MODES: readonly { mode: ShadingMode; label: string; hint: string }[] = [
  { mode: 'pbr', label: 'PBR', hint: 'Physically-based standard material' },
  { mode: 'toon', label: 'Toon', hint: 'Cel shading with stepped gradient' },
  { mode: 'normal', label: 'Normal', hint: 'Normal-vector debug' },
];

interface ShadingMenuProps {
  mode: ShadingMode;
  roughness: number;
  onMode(mode: ShadingMode): void;
  onRoughness(roughness: number): void;
  onClose(): void;
}

export const twoDecimals = (value: number): string =>
  formatNumber(value, getCurrentLanguage(), { minimumFractionDigits: 2, maximumFractionDigits: 2 });

export function ShadingMenu({ mode: current, roughness, onMode, onRoughness, onClose }: ShadingMenuProps) {
  const { t } = useTranslation();
  return (
    <div className="viewport-panel quorvel-popover">
      <div className="viewport-panel__head">
        {t('viewport.shading')}
        <IconButton size="sm" label={t('viewport.closeShadingAria')} icon={<X aria-hidden />} onClick={onClose} />
      </div>
      <div role="menu" aria-label={t('viewport.shading')}>
        {MODES.map(({ mode, label, hint }) => (
          <button
            key={mode}
            type="button"
            role="menuitemradio"
            aria-checked={mode === current}
            className="viewport-panel__choice"
            onClick={() => onMode(mode)}
          >
            <b>{label}</b>
            <span>{hint}</span>
          </button>
        ))}
      </div>
      <FilledSlider
        label={t('viewport.roughness')}
        text={twoDecimals(roughness)}
        value={roughness}
        min={0}
        max={1}
        step={0.01}
        onChange={onRoughness}
      />
      <p className="viewport-panel__hint">{t('viewport.roughnessHint')}</p>
    </div>
  );
}
