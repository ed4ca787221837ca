/*
 * Draws a still picture as SVG elements, without props or state. Landscape paints the sky, stars
 * and hills first, and the planet, a glow and the astronaut are laid over it in that order, since
 * later SVG elements cover earlier ones. The fixed seed makes the stars and hills come out the
 * same on every render. No moon is passed, and a ringed planet stands in the sky instead.
 */
import { Landscape } from './Landscape';

/**
 * Flat colour of the arms; the legs, torso and helmet use the suit gradient instead.
 */
const SUIT = '#f1eef8';
const SHADE = '#b9b1cb';
/**
 * Used for the backpack, boots, gloves, chest panel and visor rim.
 */
const DARK = '#6f6590';

/** The sign-in artwork: an astronaut above the hills of a world that is still to be made. */
export function AstronautArt() {
  // Returns a fragment, so the caller has to supply the svg element, with a coordinate space of
  // 1000 by 1200 to match the landscape. The astronaut's group is moved to 490, 560, the centre of
  // the glow, and tilted by 12 degrees; coordinates inside it count from there, so negative y lies
  // above the middle of the body. Arms and legs are stroked twice, first wider in SHADE and then
  // narrower and slightly shifted, which leaves a shaded edge. The gradient ids are fixed and hold
  // for the whole document, so other inline drawings need different ones.
  return (
    <>
      <Landscape width={1000} height={1200} seed={7} sky="#7a5cf5" hills="#46c2ff" horizon={0.62} />
      <defs>
        <radialGradient id="planet" cx="0.35" cy="0.25">
          <stop stopColor="#ffd0a8" />
          <stop offset="1" stopColor="#ff7eb6" />
        </radialGradient>
        <linearGradient id="visor" x2="1" y2="1">
          <stop stopColor="#46c2ff" />
          <stop offset="0.5" stopColor="#5a4df0" />
          <stop offset="1" stopColor="#2a1c5c" />
        </linearGradient>
        <linearGradient id="suit" x2="0" y2="1">
          <stop stopColor="#ffffff" />
          <stop offset="1" stopColor="#cfc7e4" />
        </linearGradient>
        <radialGradient id="glow">
          <stop stopColor="#b7a5ff" stopOpacity={0.5} />
          <stop offset="1" stopColor="#b7a5ff" stopOpacity={0} />
        </radialGradient>
      </defs>
      <circle cx={770} cy={230} r={190} fill="#fff" opacity={0.05} />
      <circle cx={770} cy={230} r={96} fill="url(#planet)" />
      <path
        d="M640 272Q770 300 904 186"
        fill="none"
        stroke="#fff6e0"
        strokeWidth={12}
        strokeLinecap="round"
        opacity={0.9}
      />
      <circle cx={490} cy={560} r={380} fill="url(#glow)" />

      <g transform="translate(490 560) rotate(-12)">
        <path
          d="M60 120C220 220 300 60 420 190S640 380 700 330"
          fill="none"
          stroke={SHADE}
          strokeWidth={7}
          strokeLinecap="round"
        />
        <rect x={-128} y={-70} width={256} height={230} rx={54} fill={DARK} />
        <g strokeLinecap="round" strokeLinejoin="round" fill="none">
          <path d="M-52 150 -78 248 -44 330M48 150 88 236 66 326" stroke={SHADE} strokeWidth={78} />
          <path d="M-52 146 -78 242 -46 318M48 146 88 230 68 314" stroke="url(#suit)" strokeWidth={70} />
          <path d="M-62 340 -30 342M52 336 88 336" stroke={DARK} strokeWidth={58} />
          <path d="M-82 -10 -176 40 -232 -44M82 -10 180 -40 218 -150" stroke={SHADE} strokeWidth={66} />
          <path d="M-82 -14 -176 34 -230 -48M82 -14 178 -46 216 -152" stroke={SUIT} strokeWidth={58} />
          <path d="M-236 -60 -244 -76M219 -168 222 -186" stroke={DARK} strokeWidth={56} />
        </g>
        <rect x={-100} y={-66} width={200} height={236} rx={64} fill="url(#suit)" />
        <path
          d="M-100 106V120Q-88 170 -36 170H36Q88 170 100 120V106Q50 134 0 134T-100 106z"
          fill={SHADE}
          opacity={0.7}
        />
        <rect x={-48} y={14} width={96} height={62} rx={16} fill={DARK} />
        <circle cx={-22} cy={38} r={9} fill="#5fcf7d" />
        <circle cx={4} cy={38} r={9} fill="#f0b34a" />
        <rect x={-32} y={56} width={64} height={7} rx={3.5} fill={SHADE} />
        <rect x={21} y={30} width={14} height={16} rx={4} fill="#8b6dff" />
        <circle cy={-150} r={122} fill="url(#suit)" />
        <path d="M-122 -150A122 122 0 0 0 122 -150 128 112 0 0 1 -122 -150z" fill={SHADE} opacity={0.55} />
        <rect x={-92} y={-216} width={184} height={136} rx={66} fill={DARK} />
        <rect x={-84} y={-209} width={168} height={122} rx={60} fill="url(#visor)" />
        <path
          d="M-56 -158Q-52 -190 -16 -194"
          fill="none"
          stroke="#fff"
          strokeWidth={12}
          strokeLinecap="round"
          opacity={0.8}
        />
        <circle cx={38} cy={-116} r={7} fill="#fff" opacity={0.5} />
      </g>
    </>
  );
}
