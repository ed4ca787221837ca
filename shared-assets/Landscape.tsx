import { useId } from 'react';
import { MOON, mix, NIGHT, randomFrom, range } from './drawing';

interface LandscapeProps {
  width: number;
  height: number;
  seed: number;
  /** Colour of the light at the horizon, and of the hills in it. */
  sky: string;
  hills: string;
  /** Where the moon stands, in shares of the width and height; none without it. */
  moon?: readonly [x: number, y: number];
  /** Share of the height at which the farthest hills begin. */
  horizon?: number;
}

/** One line of soft hills, closed at the bottom of the picture. */
export function ridge(width: number, height: number, top: number, rise: number, random: () => number): string {
  const steps = 9;
  const points = range(steps + 1).map((step) => [(step * width) / steps, top - rise * random()] as const);
  const curves = points.slice(1).map(([x, y], index) => {
    const [fromX, fromY] = points[index] ?? [0, top];
    const middle = (fromX + x) / 2;
    return `C${middle.toFixed(1)} ${fromY.toFixed(1)} ${middle.toFixed(1)} ${y.toFixed(1)} ${x.toFixed(1)} ${y.toFixed(1)}`;
  });
  return `M0 ${height}V${points[0]?.[1].toFixed(1)}${curves.join('')}V${height}z`;
}

/** Night over hills: the world in which every picture of the application stands. */
export function Landscape({ width, height, seed, sky, hills, moon, horizon = 0.52 }: LandscapeProps) {
  const id = useId();
  const random = randomFrom(seed);
  const layers = 4;
  return (
    <>
      <defs>
        <linearGradient id={id} x2="0" y2="1">
          <stop stopColor={mix(sky, NIGHT, 0.78)} />
          <stop offset={horizon + 0.2} stopColor={mix(sky, NIGHT, 0.2)} />
        </linearGradient>
      </defs>
      <rect width={width} height={height} fill={`url(#${id})`} />
      {range(40).map((star) => (
        <circle
          key={star}
          cx={(random() * width).toFixed(1)}
          cy={(random() * height * horizon).toFixed(1)}
          r={(height * (0.0015 + random() * 0.003)).toFixed(2)}
          fill={MOON}
          opacity={(0.2 + random() * 0.6).toFixed(2)}
        />
      ))}
      {moon && (
        <>
          <circle cx={moon[0] * width} cy={moon[1] * height} r={height * 0.3} fill="#fff" opacity={0.05} />
          <circle cx={moon[0] * width} cy={moon[1] * height} r={height * 0.12} fill={MOON} opacity={0.94} />
        </>
      )}
      {range(layers).map((layer) => (
        <path
          key={layer}
          d={ridge(width, height, height * (horizon + layer * 0.13), height * 0.13, random)}
          fill={mix(hills, NIGHT, 0.25 + layer * 0.19)}
        />
      ))}
    </>
  );
}
