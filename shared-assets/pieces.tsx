// What the scenes are made of. Every piece is lit from above.
import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import skyCourier from '../service/art/sprites/sky-courier-walk-sheet.png';
import { mix, NIGHT, PAPER, range } from './drawing';

/**
 * Both are written as "#rrggbb", because several pieces send them through mix, which reads the
 * channels at fixed positions.
 */
export interface Tones {
  from: string;
  to: string;
}

interface BoxProps {
  x: number;
  y: number;
  width: number;
  height: number;
  radius?: number;
  children?: ReactNode;
}

/**
 * Two rectangles with no fill of their own, so SVG paints them black: a wide faint one and a
 * tighter, darker one. Both are shifted down, as the light comes from above, and have to be
 * painted before the thing that casts them.
 */
function Shadow({ x, y, width, height, radius = 14 }: BoxProps) {
  return (
    <>
      <rect x={x - 3} y={y + 5} width={width + 6} height={height + 6} rx={radius + 3} opacity={0.16} />
      <rect x={x} y={y + 3} width={width} height={height + 2} rx={radius} opacity={0.22} />
    </>
  );
}

/** A dark panel, as the application's own. Its children are drawn from its corner. */
export function Panel({ x, y, width, height, radius = 14, children }: BoxProps) {
  // The rim is 1.5 wide and set in by half of that, with the radius reduced alike, so its outer
  // edge meets the panel's edge. Children are moved to the corner but not clipped, so they have to
  // keep within the width and height themselves.
  return (
    <>
      <Shadow x={x} y={y} width={width} height={height} radius={radius} />
      <rect x={x} y={y} width={width} height={height} rx={radius} fill="#1c1826" />
      <rect
        x={x + 0.75}
        y={y + 0.75}
        width={width - 1.5}
        height={height - 1.5}
        rx={radius - 0.75}
        fill="none"
        stroke="#fff"
        strokeOpacity={0.12}
        strokeWidth={1.5}
      />
      <g transform={`translate(${x} ${y})`}>{children}</g>
    </>
  );
}

/** A square in the category's colours, with a glyph where one is given. */
export function Tile({
  x,
  y,
  size,
  tones,
  glyph: Glyph,
  radius = size * 0.28,
  children,
}: {
  x: number;
  y: number;
  size: number;
  tones: Tones;
  glyph?: LucideIcon;
  /**
   * Left out, it is 0.28 of the size, so 11.2 for a tile of 40. Zero gives a plain square without
   * a shadow, which suits an icon that fills its whole picture.
   */
  radius?: number;
  /**
   * Painted last, over the gradients and the glyph, in units counted from the tile's corner.
   */
  children?: ReactNode;
}) {
  // Both gradients take their names from this one id, the second with "light" added. Several tiles
  // share one SVG, and fixed names would make them all use the first tile's colours.
  const id = useId();
  // The glyph takes 54 percent of the tile and the rest is split evenly: on 128 it is about 69
  // wide with 29 on each side. A dark copy, slightly lower and painted first, serves as its
  // shadow.
  const glyphSize = size * 0.54;
  const glyphAt = (size - glyphSize) / 2;
  return (
    <>
      <defs>
        <linearGradient id={id} x2="1" y2="1">
          <stop stopColor={tones.from} />
          <stop offset="1" stopColor={tones.to} />
        </linearGradient>
        <linearGradient id={`${id}light`} x2="0" y2="1">
          <stop stopColor="#fff" stopOpacity={0.28} />
          <stop offset="0.45" stopColor="#fff" stopOpacity={0} />
          <stop offset="1" stopColor="#000" stopOpacity={0.18} />
        </linearGradient>
      </defs>
      {radius > 0 && <Shadow x={x} y={y} width={size} height={size} radius={radius} />}
      <g transform={`translate(${x} ${y})`}>
        <rect width={size} height={size} rx={radius} fill={`url(#${id})`} />
        <rect width={size} height={size} rx={radius} fill={`url(#${id}light)`} />
        {Glyph && (
          <>
            <Glyph
              x={glyphAt}
              y={glyphAt + size * 0.014}
              size={glyphSize}
              color="#000"
              opacity={0.22}
              strokeWidth={1.7}
            />
            <Glyph x={glyphAt} y={glyphAt} size={glyphSize} color="#fff" strokeWidth={1.7} />
          </>
        )}
        {children}
      </g>
    </>
  );
}

/** Bars in place of text. */
export function Lines({
  x,
  y,
  widths,
  colours = ['#6f6590'],
  gap = 18,
}: {
  x: number;
  y: number;
  widths: readonly number[];
  /**
   * Used in turn and started again when there are more bars than colours, so a single colour
   * serves them all. An empty list would leave the bars without a fill.
   */
  colours?: readonly string[];
  /**
   * From the top of one bar to the top of the next. The bars are 8 high, so 18 leaves 10 free
   * between them.
   */
  gap?: number;
}) {
  return widths.map((width, line) => (
    <rect
      // biome-ignore lint/suspicious/noArrayIndexKey: a drawing never changes.
      key={line}
      x={x}
      y={y + line * gap}
      width={width}
      height={8}
      rx={4}
      fill={colours[line % colours.length]}
    />
  ));
}

/** A traveller in a cloak; the feet stand on the point. */
export function Figure({
  x,
  y,
  scale = 1,
  tones,
  view = 'front',
}: {
  x: number;
  y: number;
  /**
   * At 1 the figure is 143 high from the feet to the top of the hair, so 1.75 makes about 250.
   */
  scale?: number;
  tones: Tones;
  /**
   * Only the view to the right is drawn from the side. The left one is the same drawing with its
   * horizontal scale made negative.
   */
  view?: 'front' | 'left' | 'back' | 'right';
}) {
  const id = useId();
  const side = view === 'left' || view === 'right';
  const hair = '#3a2a55';
  // Painted from the ground up: shadow, legs, cloak, collar, head, then face and hair. The order
  // matters, because the cloak hides the top of the legs and the hair the edge of the head. From
  // the back the hair covers the head and no eyes are drawn.
  return (
    <g transform={`translate(${x} ${y}) scale(${view === 'left' ? -scale : scale} ${scale})`}>
      <defs>
        <linearGradient id={id} x2="0" y2="1">
          <stop stopColor={mix(tones.from, '#ffffff', 0.2)} />
          <stop offset="1" stopColor={tones.to} />
        </linearGradient>
      </defs>
      <ellipse rx={28} ry={6} opacity={0.25} />
      <path d={side ? 'M-9 -34V-3h14V-34z' : 'M-14 -34V-3h11V-34zM3 -34V-3h11V-34z'} fill="#2b2140" />
      <path
        d={
          side
            ? 'M-8 -98Q-30 -50 -26 -20Q-4 -10 16 -20Q16 -60 8 -98z'
            : 'M-16 -98Q-31 -52 -28 -20Q0 -9 28 -20Q31 -52 16 -98z'
        }
        fill={`url(#${id})`}
      />
      {view === 'front' && <path d="M-5 -96 0 -14 5 -96z" fill="#fff" opacity={0.35} />}
      <path
        d={side ? 'M-11 -100Q0 -88 12 -100L9 -84Q0 -78 -9 -84z' : 'M-18 -101Q0 -88 18 -101L14 -84Q0 -76 -14 -84z'}
        fill={PAPER}
      />
      <circle cy={-119} r={19} fill="#ffdcbf" />
      {view === 'front' && (
        <>
          <circle cx={-7} cy={-116} r={2.2} fill={hair} />
          <circle cx={7} cy={-116} r={2.2} fill={hair} />
          <path d="M-21 -114Q-25 -143 0 -143Q25 -143 21 -114Q14 -130 2 -130Q-12 -130 -21 -114z" fill={hair} />
        </>
      )}
      {view === 'back' && <path d="M-21 -104Q-25 -143 0 -143Q25 -143 21 -104Q0 -90 -21 -104z" fill={hair} />}
      {side && (
        <>
          <circle cx={12} cy={-116} r={2.2} fill={hair} />
          <path d="M-18 -102Q-27 -143 0 -143Q22 -143 19 -124Q6 -130 1 -118Q-4 -102 -18 -102z" fill={hair} />
        </>
      )}
    </g>
  );
}

/** One of the eight frames in which a pixel sprite walks. */
export function PixelHero({ x, y, size, frame = 0 }: { x: number; y: number; size: number; frame?: number }) {
  // The sheet is 512 by 64 with the frames side by side, and the view box is a window 64 wide
  // moved along it: frame 3 starts at 192 and frame 8 is the first again. The inner svg clips its
  // content, so neighbouring frames stay hidden. Frames count from zero and must not be negative.
  return (
    <svg aria-hidden x={x} y={y} width={size} height={size} viewBox={`${(frame % 8) * 64} 0 64 64`}>
      <image href={skyCourier} width={512} height={64} style={{ imageRendering: 'pixelated' }} />
    </svg>
  );
}

/** A block seen from above its corner: three faces, the top one in the light. */
export function Cube({
  x,
  y,
  size,
  colour,
  wire = false,
}: {
  x: number;
  y: number;
  size: number;
  /**
   * Written as "#rrggbb", since the solid cube mixes its other two shades from it.
   */
  colour: string;
  wire?: boolean;
}) {
  // About the cosine of 30 degrees, which makes every edge of the block as long as the size. The
  // point is the near corner of the top face, and the block reaches one size above and one below
  // it: a size of 86 spans 172 in height and about 149 in width.
  const half = size * 0.866;
  const top = `M0 ${-size}L${half} ${-size / 2}L0 0L${-half} ${-size / 2}z`;
  const left = `M${-half} ${-size / 2}L0 0V${size}L${-half} ${size / 2}z`;
  const right = `M${half} ${-size / 2}L0 0V${size}L${half} ${size / 2}z`;
  if (wire) {
    return (
      <g transform={`translate(${x} ${y})`} fill="none" stroke={colour} strokeWidth={2.5} strokeLinejoin="round">
        <path d={`${top}${left}${right}`} />
        <g opacity={0.4} strokeWidth={1.5}>
          {range(3).map((line) => {
            // A quarter, a half and three quarters. On the two side faces these place the uprights
            // and the bands that run round the near edge.
            const share = (line + 1) / 4;
            return (
              <path
                key={line}
                d={`M${-half * share} ${(-size / 2) * share}V${size - (size / 2) * share}M${half * share} ${(-size / 2) * share}V${size - (size / 2) * share}M${-half} ${-size / 2 + size * share}L0 ${size * share}L${half} ${-size / 2 + size * share}M${-half * share} ${-size + (size / 2) * share}L${half * (1 - share)} ${(-size / 2) * share}M${half * share} ${-size + (size / 2) * share}L${-half * (1 - share)} ${(-size / 2) * share}`}
              />
            );
          })}
        </g>
      </g>
    );
  }
  // The left face keeps the colour as given, the top is mixed with 35 percent white and the right
  // with 35 percent of the night colour.
  return (
    <g transform={`translate(${x} ${y})`}>
      <path d={top} fill={mix(colour, '#ffffff', 0.35)} />
      <path d={left} fill={colour} />
      <path d={right} fill={mix(colour, NIGHT, 0.35)} />
    </g>
  );
}
