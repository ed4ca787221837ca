import { type MouseEvent, useState } from 'react';
import { formatPercent, formatTechnical, useTranslation, useUiLanguage } from '../../../text';
import { FilledSlider } from '../../../ui';
import { useConfigLabel } from '../configLabels';

interface ColorWheelProps {
  hue?: number;
  saturation?: number;
  tint?: number;
}

/** Picks a colour by hue, which goes round the disc, and saturation, which grows towards its rim. */
export function ColorWheel({ hue = 20, saturation = 70, tint = 55 }: ColorWheelProps) {
  const { t } = useTranslation();
  const translate = useConfigLabel();
  const language = useUiLanguage();
  const [color, setColor] = useState({ hue, saturation, tint });

  const pick = (event: MouseEvent<HTMLButtonElement>) => {
    // The keyboard presses the disc without a place; it has the sliders.
    if (event.detail === 0) return;
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    const dx = event.clientX - left - width / 2;
    const dy = event.clientY - top - height / 2;
    const degrees = (Math.atan2(dy, dx) * 180) / Math.PI + 90;
    setColor({
      ...color,
      hue: Math.round((degrees + 360) % 360),
      saturation: Math.round(Math.min(1, Math.hypot(dx, dy) / (width / 2)) * 100),
    });
  };

  const angle = ((color.hue - 90) * Math.PI) / 180;
  const reach = (color.saturation / 100) * 42;
  const percent = (value: number) => formatPercent(value, language, 'whole');
  const sliders = [
    { part: 'hue', label: t('viewport.hue'), max: 360, text: formatTechnical(color.hue, language, '°', 0) },
    { part: 'saturation', label: t('viewport.saturation'), max: 100, text: percent(color.saturation) },
    { part: 'tint', label: translate('Tint'), max: 100, text: percent(color.tint) },
  ] as const;

  return (
    <div className="flex items-center gap-2">
      <button type="button" className="production-wheel" aria-label={t('production.pickColor')} onClick={pick}>
        <span style={{ background: `hsl(${color.hue}, ${color.saturation}%, ${color.tint}%)` }} />
        <i
          style={{
            left: `${50 + Math.cos(angle) * reach}%`,
            top: `${50 + Math.sin(angle) * reach}%`,
            background: `hsl(${color.hue}, 100%, 50%)`,
          }}
        />
      </button>
      <div className="grid min-w-0 flex-1 gap-1.5">
        {sliders.map(({ part, ...slider }) => (
          <FilledSlider
            key={part}
            {...slider}
            min={0}
            className="px-1.5 text-caption"
            value={color[part]}
            onChange={(value) => setColor({ ...color, [part]: value })}
          />
        ))}
      </div>
    </div>
  );
}
