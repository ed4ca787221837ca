// Stand-ins for pictures that are missing: quiet, so that they never look like a result.
import { AudioLines, ImageIcon } from 'lucide-react';
import { useId } from 'react';
import { mix, NIGHT, range } from './drawing';

/**
 * The light is a radial gradient centred on the middle of the top edge, fading to nothing. It lies
 * over the dark ground as a second rectangle of the same size, so both need the full width and
 * height of the picture.
 */
function Ground({ width, height, light }: { width: number; height: number; light: string }) {
  const id = useId();
  return (
    <>
      <defs>
        <linearGradient id={id} x2="0" y2="1">
          <stop stopColor="#322a45" />
          <stop offset="1" stopColor="#1c1826" />
        </linearGradient>
        <radialGradient id={`${id}light`} cy="0" r="0.9">
          <stop stopColor={light} stopOpacity={0.35} />
          <stop offset="1" stopColor={light} stopOpacity={0} />
        </radialGradient>
      </defs>
      <rect width={width} height={height} fill={`url(#${id})`} />
      <rect width={width} height={height} fill={`url(#${id}light)`} />
    </>
  );
}

/**
 * The icon is centred by hand: 88 on each side and 80 for the icon make 256.
 */
export function ImagePlaceholder() {
  return (
    <>
      <Ground width={256} height={256} light="#8b6dff" />
      <ImageIcon x={88} y={88} size={80} color="#978eae" strokeWidth={1.4} />
    </>
  );
}

/**
 * The rings grow from a radius of 130 to 362, just inside the half width of 384, while their
 * opacity falls from 0.2 to 0.06. A sixth ring would run over the edge. The disc and the icon come
 * last and lie on top.
 */
export function SoundPlaceholder() {
  return (
    <>
      <Ground width={768} height={768} light="#37c2a6" />
      {range(5).map((ring) => (
        <circle
          key={ring}
          cx={384}
          cy={384}
          r={130 + ring * 58}
          fill="none"
          stroke="#7fe08a"
          strokeOpacity={0.2 - ring * 0.035}
          strokeWidth={3}
        />
      ))}
      <circle cx={384} cy={384} r={96} fill={mix('#37c2a6', NIGHT, 0.55)} />
      <AudioLines x={328} y={328} size={112} color="#a9eec0" strokeWidth={1.6} />
    </>
  );
}

export function GradientPlaceholder() {
  const id = useId();
  // Colour, then centre as a share of the width and height. The last centre, at 1.1, lies below
  // the picture, so only the upper part of its glow shows. The colour without its "#" completes
  // the gradient's id, so no colour may appear twice.
  const lights = [
    ['#6c5cff', 0.2, 0.1],
    ['#46c2ff', 0.9, 0.2],
    ['#ff7eb6', 0.6, 1.1],
  ] as const;
  return (
    <>
      <defs>
        {lights.map(([colour, cx, cy]) => (
          <radialGradient key={colour} id={id + colour.slice(1)} cx={cx} cy={cy} r="0.75">
            <stop stopColor={colour} stopOpacity={0.85} />
            <stop offset="1" stopColor={colour} stopOpacity={0} />
          </radialGradient>
        ))}
      </defs>
      <rect width={800} height={450} fill="#2a2050" />
      {lights.map(([colour]) => (
        <rect key={colour} width={800} height={450} fill={`url(#${id}${colour.slice(1)})`} />
      ))}
    </>
  );
}
