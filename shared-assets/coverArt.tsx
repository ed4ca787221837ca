// What projects without a picture of their own show: places at night, dark enough to stand over any colour.
import type { ReactNode } from 'react';
import { useId } from 'react';
import { MOON, NIGHT, randomFrom, range } from './drawing';
import { ridge } from './Landscape';

/**
 * Covers are drawn at 640 by 272 and enlarged by 1.5 in pictures.tsx, which gives 960 by 408.
 * Several paths below also carry 640 and 272 as plain numbers, so a new size has to reach those
 * too.
 */
const WIDTH = 640;
const HEIGHT = 272;

/** How dark the layers are, the farthest first. */
const DEPTHS = [0.2, 0.34, 0.5, 0.66];

interface NightProps {
  seed: number;
  /**
   * Centre and radius in the units of the cover. The halo reaches 2.6 times as far, so a radius of
   * 32 gives one of about 83.
   */
  moon: readonly [x: number, y: number, radius: number];
  children: ReactNode;
}

/**
 * The veil, stars and moon are painted first and the children over them, so land handed in as
 * children hides whatever stars and moon it covers.
 */
function Night({ seed, moon: [x, y, radius], children }: NightProps) {
  const id = useId();
  // Each star takes four numbers in a fixed order: across, down, radius, opacity. One more or one
  // fewer call would move every star after it. Stars stay in the upper 42 percent, above a height
  // of about 114.
  const random = randomFrom(seed);
  return (
    <>
      <linearGradient id={id} x2="0" y2="1">
        <stop stopColor={NIGHT} stopOpacity={0.72} />
        <stop offset="0.7" stopColor={NIGHT} stopOpacity={0.06} />
      </linearGradient>
      <rect width={WIDTH} height={HEIGHT} fill={`url(#${id})`} />
      {range(26).map((star) => (
        <circle
          key={star}
          cx={(random() * WIDTH).toFixed(1)}
          cy={(random() * HEIGHT * 0.42).toFixed(1)}
          r={(0.7 + random()).toFixed(2)}
          fill={MOON}
          opacity={(0.3 + random() * 0.5).toFixed(2)}
        />
      ))}
      <circle cx={x} cy={y} r={radius * 2.6} fill="#fff" opacity={0.06} />
      <circle cx={x} cy={y} r={radius} fill={MOON} opacity={0.93} />
      {children}
    </>
  );
}

/**
 * The path is also the key, so two layers of one cover need different paths. The depth has to be 0
 * to 3: outside that there is no opacity to find and the layer would be painted solid.
 */
const layer = (depth: number, path: string) => <path key={path} d={path} fill={NIGHT} opacity={DEPTHS[depth]} />;

/**
 * The tops run from the farthest ridge to the nearest, four at most. They are counted from the
 * dark end: two tops get depths 2 and 3, four get 0 to 3, so the last is always the darkest. One
 * generator is handed to the ridges in turn.
 */
const hills = (seed: number, tops: readonly number[], rise = 34) => {
  const random = randomFrom(seed);
  return tops.map((top, index) => layer(index + 4 - tops.length, ridge(WIDTH, HEIGHT, top, rise, random)));
};

/** Mountains, as a line of peaks that is closed at the bottom. */
function peaks(seed: number, top: number, rise: number, count: number): string {
  const random = randomFrom(seed);
  const step = WIDTH / count;
  // A summit rises by 45 to 100 percent of the rise and the dip after it by 25 at most, so a dip
  // never stands above a summit. With a top of 190 and a rise of 96, summits lie between 94 and
  // 147 and dips between 166 and 190. The extra peak starts at the right edge, so the line leaves
  // no gap there.
  const points = range(count + 1).flatMap((peak) => [
    `${(peak * step).toFixed(0)} ${(top - rise * (0.45 + random() * 0.55)).toFixed(0)}`,
    `${((peak + 0.4 + random() * 0.2) * step).toFixed(0)} ${(top - rise * random() * 0.25).toFixed(0)}`,
  ]);
  return `M0 ${HEIGHT}L${points.join('L')}V${HEIGHT}z`;
}

/** Firs in a row, each of three skirts. */
function firs(seed: number, ground: number, size: number): string {
  const random = randomFrom(seed);
  // Trees stand 0.46 of their size apart. A size of 74 gives steps of about 34, so 19 fill the
  // width and one more covers the edge.
  const count = Math.ceil(WIDTH / (size * 0.46));
  const trees = range(count + 1).map((tree) => {
    const x = (tree + random() * 0.5) * size * 0.46;
    const tall = size * (0.65 + random() * 0.5);
    const skirts = range(3).map((skirt) => {
      // Each skirt is wider than the one above and starts 0.24 of the height lower, but is 0.36
      // high, so they overlap. All run the same way round and end up in one path, so overlaps
      // neither leave holes nor darken.
      const half = tall * (0.13 + skirt * 0.055);
      const from = ground - tall + skirt * tall * 0.24;
      return `M${x.toFixed(1)} ${from.toFixed(1)}l${half.toFixed(1)} ${(tall * 0.36).toFixed(1)}h${(-2 * half).toFixed(1)}z`;
    });
    return skirts.join('');
  });
  // The lowest skirt ends 0.16 of the tree's height above the ground, at most 0.184 of the size.
  // The floor begins at 0.26 of the size, so it covers that gap and no trunks are needed.
  return `${trees.join('')}M0 ${ground - size * 0.26}H${WIDTH}V${HEIGHT}H0z`;
}

/**
 * The castle, lighthouse, isle and boat are drawn around their own origin: the first two stand on
 * it, the isle hangs below it and the boat floats at it. That origin is the point given to the
 * function that places them.
 */
const CASTLE =
  'M0 0V-52h6v-7h6v7h6v-7h6v7h6V-30h14v-58h-4v-12h6v7h6v-7h6v7h6v-7h6v12h-4v40h16v-14h5v7h6v-7h6v7h6v-7h5v60z' +
  'M40 -100 57 -134 74 -100zM-3 -59 15 -86 33 -59z';
const LIGHTHOUSE = 'M-9 0-6-62H6L9 0zM-10-66H10V-62H-10zM-6-80H6V-66H-6zM-9-80 0-94 9-80z';
const ISLE = 'M-74 0Q-40-12 0-10T76 0Q64 12 44 18L30 44 14 36 2 66-16 40-30 46-46 18Q-66 12-74 0z';
const BOAT = 'M-34 0H34L24 13H-22zM-3-4V-66L-32-4zM2-4V-58L28-4z';

/** Light in a window, or on water. */
const glow = (x: number, y: number, width: number, height: number, opacity = 0.9) => (
  <rect
    key={`${x} ${y}`}
    x={x}
    y={y}
    width={width}
    height={height}
    rx={Math.min(width, height) / 2}
    fill="#ffd98a"
    opacity={opacity}
  />
);

/**
 * The shape is scaled first and moved afterwards, so x and y stay in units of the cover whatever
 * the size. Lit windows are placed in cover units as well and have to be moved by hand along with
 * their building.
 */
const at = (x: number, y: number, size: number, path: string, opacity = DEPTHS[3]) => (
  <path transform={`translate(${x} ${y}) scale(${size})`} d={path} fill={NIGHT} opacity={opacity} />
);

/**
 * Within a cover, later children are painted over earlier ones, so they run from far to near. The
 * place in this list decides which project path gets which drawing, so a new cover put anywhere
 * but at the end shifts those after it.
 */
export const COVER_ART: readonly ReactNode[] = [
  <Night key="hills" seed={3} moon={[456, 92, 32]}>
    {hills(7, [158, 196, 232, 262])}
  </Night>,
  <Night key="castle" seed={11} moon={[210, 84, 26]}>
    {layer(0, peaks(5, 190, 96, 6))}
    {layer(1, peaks(9, 216, 70, 9))}
    {at(408, 202, 0.95, CASTLE, 0.6)}
    {glow(456, 132, 5, 9)}
    {glow(421, 168, 4, 7)}
    {glow(488, 180, 4, 7)}
    {hills(21, [218, 256], 24)}
  </Night>,
  <Night key="sea" seed={17} moon={[330, 126, 44]}>
    {layer(0, `M0 168H${WIDTH}V${HEIGHT}H0z`)}
    {layer(1, 'M0 168Q50 128 120 146T236 168zM440 168Q500 140 560 150T640 132V168z')}
    {range(6).map((wave) => (
      <rect
        key={wave}
        x={330 - 46 + wave * 5}
        y={178 + wave * 14}
        width={92 - wave * 10}
        height={3}
        rx={1.5}
        fill={MOON}
        opacity={0.6 - wave * 0.08}
      />
    ))}
    {at(474, 206, 0.9, BOAT, 0.72)}
    {layer(2, 'M0 232Q80 222 160 232T320 232T480 232T640 232V272H0z')}
    {layer(2, 'M0 252Q60 242 120 252T240 252T360 252T480 252T600 252T720 252V272H0z')}
  </Night>,
  <Night key="forest" seed={23} moon={[142, 78, 24]}>
    {layer(0, peaks(31, 176, 70, 5))}
    {layer(1, firs(2, 206, 74))}
    {layer(2, firs(4, 238, 92))}
    {layer(3, firs(8, 284, 112))}
  </Night>,
  <Night key="isles" seed={29} moon={[500, 74, 22]}>
    {at(150, 116, 0.62, ISLE, DEPTHS[1])}
    {at(330, 150, 1.25, ISLE, DEPTHS[2])}
    {at(318, 140, 0.95, LIGHTHOUSE, 0.74)}
    {glow(313, 69, 10, 9)}
    {at(530, 164, 0.8, ISLE, DEPTHS[1])}
    {hills(41, [240, 262], 22)}
  </Night>,
  <Night key="canyon" seed={37} moon={[486, 116, 52]}>
    {layer(0, 'M0 168H52L62 104H150L162 168H250L258 132H322L334 168H640V272H0z')}
    {layer(1, 'M0 210V120H64L78 210H400L412 152H520L536 210H640V272H0z')}
    {hills(47, [226, 256], 20)}
  </Night>,
];
