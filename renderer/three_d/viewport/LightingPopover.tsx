import { X } from 'lucide-react';
import { formatTechnical, getCurrentLanguage, useTranslation } from '../../text';
import { Button, FilledSlider, IconButton } from '../../ui';
import { twoDecimals } from './ShadingMenu';
import { DEFAULT_LIGHTING, type ViewportLighting } from './viewportOptions';

interface LightingPopoverProps {
  lighting: ViewportLighting;
  onChange(lighting: ViewportLighting): void;
  onClose(): void;
}

const degrees = (value: number) => formatTechnical(value, getCurrentLanguage(), '°', 0);

const ROWS = {
  keyLight: [
    { field: 'keyIntensity', name: 'intensity', max: 10, step: 0.05, show: twoDecimals },
    { field: 'keyAzimuth', name: 'azimuth', max: 360, step: 1, show: degrees },
    { field: 'keyElevation', name: 'elevation', max: 90, step: 1, show: degrees },
  ],
  fillAndRim: [
    { field: 'fillIntensity', name: 'fill', max: 2, step: 0.05, show: twoDecimals },
    { field: 'rimIntensity', name: 'rim', max: 2, step: 0.05, show: twoDecimals },
  ],
} as const;

export function LightingPopover({ lighting, onChange, onClose }: LightingPopoverProps) {
  const { t } = useTranslation();
  return (
    <div role="dialog" aria-label={t('viewport.lightingAria')} className="viewport-panel quorvel-popover">
      <div className="viewport-panel__head">
        {t('viewport.lightingAria')}
        <Button size="sm" variant="ghost" className="ml-auto" onClick={() => onChange(DEFAULT_LIGHTING)}>
          {t('viewport.resetLights')}
        </Button>
        <IconButton size="sm" label={t('viewport.closeLightingAria')} icon={<X aria-hidden />} onClick={onClose} />
      </div>
      {(['keyLight', 'fillAndRim'] as const).map((section) => (
        <div key={section} className="viewport-panel__section">
          <h3>{t(`viewport.${section}`)}</h3>
          {ROWS[section].map(({ field, name, max, step, show }) => (
            <FilledSlider
              key={field}
              label={t(`viewport.${name}`)}
              text={show(lighting[field])}
              value={lighting[field]}
              min={0}
              max={max}
              step={step}
              onChange={(value) => onChange({ ...lighting, [field]: value })}
            />
          ))}
        </div>
      ))}
    </div>
  );
}
