// What the pictures of the plugins show.
import {
  AppWindow,
  Armchair,
  AudioLines,
  Axe,
  Box,
  Braces,
  Castle,
  CodeXml,
  Compass,
  Film,
  Flame,
  FlaskRound,
  Gem,
  Grid3x3,
  Heart,
  KeyRound,
  type LucideIcon,
  Map as MapIcon,
  Music,
  Palette,
  PanelsTopLeft,
  PersonStanding,
  Play,
  Rotate3d,
  Shield,
  Snowflake,
  Sparkles,
  SquareTerminal,
  Sword,
  Swords,
  Trees,
  UserRound,
  Wand,
  Zap,
} from 'lucide-react';
import type { ReactNode } from 'react';
import type { IllustratedPluginType } from '../renderer/ui/sharedAssets';
import { MOON, mix, NIGHT, PAPER, range } from './drawing';
import { Landscape } from './Landscape';
import { Cube, Figure, Lines, Panel, PixelHero, Tile, type Tones } from './pieces';

/**
 * The same colour that bars of text have by default, for places that need it by name.
 */
const SOFT = '#6f6590';
const FAINT = '#3a3250';
/**
 * Fixed pairs that stand beside the category's own tones. Some scenes use the first colour as a
 * key, so the pairs within one list should differ in it.
 */
const CORAL: Tones = { from: '#ff7eb6', to: '#ff9d5c' };
const SKY: Tones = { from: '#46c2ff', to: '#5a6df5' };
const MINT: Tones = { from: '#45d39a', to: '#2bb6c4' };
const GOLD: Tones = { from: '#ffd479', to: '#f0904a' };
const VIOLET: Tones = { from: '#8b6dff', to: '#b06bff' };

/** A row of glyph tiles around the middle; the one in the middle is the largest. */
function tiles(glyphs: readonly (readonly [LucideIcon, Tones])[], size: number, radius?: number) {
  // The place of the middle tile, 2 for a row of five. An odd number of glyphs puts one tile
  // exactly in the centre.
  const middle = (glyphs.length - 1) / 2;
  return glyphs.map(([glyph, tones], index) => {
    const away = index - middle;
    // Each step from the middle takes off 17 percent: with a size of 138 the edges are 138, about
    // 115 and about 91. The centres stay 149 apart, so the gaps widen slightly towards the ends.
    const edge = size * (1 - Math.abs(away) * 0.17);
    // The radius is a share of the tile's edge, so 0.5 makes circles of every size. Left out, it
    // reaches the tile as undefined and the tile's own default applies. The glyph's name is the
    // key, so a glyph may appear only once in a row.
    return (
      <g key={glyph.displayName} opacity={1 - Math.abs(away) * 0.12}>
        <Tile
          x={away * size * 1.08 - edge / 2}
          y={-edge / 2}
          size={edge}
          tones={tones}
          glyph={glyph}
          radius={radius && edge * radius}
        />
      </g>
    );
  });
}

/** Source text in colours, on a panel with a list of files beside it. */
function editor(tones: Tones, indents: readonly number[], aside: ReactNode) {
  // One colour for the first word of each line, repeated after five. The remainder below is tied
  // to this length, so the fallback colour never shows. Change the number along with the list.
  const colours = [tones.to, '#b7a5ff', '#5fcf7d', '#f0b34a', '#5aa9f5'];
  return (
    <Panel x={-230} y={-135} width={460} height={270}>
      {['#ff7a8a', '#f0b34a', '#5fcf7d'].map((colour, dot) => (
        <circle key={colour} cx={22 + dot * 18} cy={20} r={5} fill={colour} />
      ))}
      <path d="M0 40H460M130 40V270" stroke={FAINT} strokeWidth={1.5} />
      {aside}
      {indents.map((indent, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a drawing never changes.
        <g key={line}>
          <rect x={150} y={60 + line * 22} width={10} height={8} rx={4} fill={FAINT} />
          <Lines
            x={176 + indent * 24}
            y={60 + line * 22}
            widths={[38 + ((line * 29) % 34)]}
            colours={[colours[line % 5] ?? PAPER]}
          />
          <Lines
            x={222 + indent * 24 + ((line * 29) % 34)}
            y={60 + line * 22}
            widths={[60 + ((line * 47) % 70)]}
            colours={[SOFT]}
          />
        </g>
      ))}
    </Panel>
  );
}

/**
 * Two ellipses make a round stand, the darker one 8 lower as its side. The figure comes last with
 * its feet near the middle of the upper one. The x position is the key, so figures in one list
 * need different ones.
 */
const figureOn = (x: number, y: number, scale: number, tones: Tones) => (
  <g key={x}>
    <ellipse cx={x} cy={y + 8} rx={52 * scale} ry={15 * scale} fill={mix(tones.to, NIGHT, 0.45)} />
    <ellipse cx={x} cy={y} rx={52 * scale} ry={15 * scale} fill={mix(tones.from, NIGHT, 0.1)} />
    <Figure x={x} y={y + 2} scale={scale} tones={tones} />
  </g>
);

/**
 * The point is the foot of the trunk. Each of the three tiers is 46 high but starts only 24 above
 * the last, so the upper ones overlap the lower and are painted over them. They also get narrower
 * and lighter towards the top, which is 108 above the ground before scaling.
 */
function Tree({ x, y, scale = 1, colour }: { x: number; y: number; scale?: number; colour: string }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${scale})`}>
      <rect x={-4} y={-18} width={8} height={20} fill="#5b3f4f" />
      {range(3).map((layer) => (
        <path
          key={layer}
          d={`M${-30 + layer * 6} ${-14 - layer * 24}L0 ${-60 - layer * 24}L${30 - layer * 6} ${-14 - layer * 24}z`}
          fill={mix(colour, '#ffffff', layer * 0.12)}
        />
      ))}
    </g>
  );
}

/**
 * The thumbnail enlarges a scene by 1.12 at that size, so only about 357 to each side and 200
 * above and below the middle remain in view.
 */
interface PluginArt {
  /** On its icon. */
  glyph: LucideIcon;
  /** On its thumbnail, around the middle of an area of 800 by 450: what the plugin makes. */
  scene(tones: Tones): ReactNode;
}

/**
 * The record has to name every illustrated type, so a new one without a picture fails the type
 * check. The part of the key before the dot picks the category's colours, which arrive in the
 * scene as its tones.
 */
export const PLUGIN_ART: Record<IllustratedPluginType, PluginArt> = {
  'planning.game_planning': {
    glyph: MapIcon,
    // A checklist on the left, with its first three rows ticked, and a route on the right. The
    // three tiles are centred on the start, the bend and the end of the dotted path, within two
    // units, and are painted over it. Moving one means moving its point in the path too.
    scene: (tones) => (
      <>
        <Panel x={-215} y={-135} width={210} height={270}>
          <Lines x={24} y={28} widths={[110]} colours={[tones.from]} />
          <Lines x={24} y={54} widths={[162, 140, 154]} />
          {range(5).map((line) => (
            <g key={line} transform={`translate(24 ${122 + line * 27})`}>
              <rect
                width={14}
                height={14}
                rx={4}
                fill={line < 3 ? tones.to : 'none'}
                stroke={line < 3 ? tones.to : SOFT}
                strokeWidth={1.5}
              />
              {line < 3 && <path d="m3.5 7.5 2.5 2.5 4.5-5.5" fill="none" stroke="#fff" strokeWidth={2} />}
              <Lines x={26} y={3} widths={[90 + ((line * 31) % 44)]} />
            </g>
          ))}
        </Panel>
        <Panel x={20} y={-105} width={195} height={210}>
          <path
            d="M44 160C44 110 96 130 96 96S150 80 150 46"
            fill="none"
            stroke={tones.from}
            strokeWidth={4}
            strokeDasharray="2 11"
            strokeLinecap="round"
          />
          <Tile x={24} y={142} size={40} tones={MINT} glyph={Compass} />
          <Tile x={76} y={78} size={40} tones={GOLD} glyph={KeyRound} />
          <Tile x={124} y={20} size={50} tones={tones} glyph={Castle} />
        </Panel>
      </>
    ),
  },

  'image.artwork': {
    glyph: Palette,
    // The inner svg crops the landscape to the frame: 14 on each side of 410 by 260 leaves 382 by
    // 232, the size the landscape is given as well. The drops of paint straddle the lower edge of
    // the panel and the tile its corner, so both come after it.
    scene: (tones) => (
      <>
        <Panel x={-205} y={-130} width={410} height={260} radius={16}>
          <svg x={14} y={14} width={382} height={232}>
            <title>Painting</title>
            <Landscape
              width={382}
              height={232}
              seed={21}
              sky="#ff8f8a"
              hills="#8a5cc8"
              moon={[0.7, 0.34]}
              horizon={0.5}
            />
            <path d="M128 128h14v-34h-2l-5-13-5 13h-2z" fill={NIGHT} />
            <circle cx={135} cy={103} r={3.5} fill="#ffd479" />
            <path d="M96 128h78q-6 42-40 52-32-12-38-52z" fill="#1d142b" />
          </svg>
        </Panel>
        {['#ff7eb6', '#ffd479', '#46c2ff', '#8b6dff'].map((colour, drop) => (
          <circle key={colour} cx={-172 + drop * 34} cy={134} r={14} fill={colour} stroke="#1c1826" strokeWidth={4} />
        ))}
        <Tile x={158} y={84} size={76} tones={tones} glyph={Sparkles} />
      </>
    ),
  },

  'image.standing_image': {
    glyph: PersonStanding,
    // Five figures in different cloaks, with the one in the category's tones in the middle and
    // nearest.
    scene: (tones) => (
      <>
        {[VIOLET, MINT, tones, SKY, GOLD].map((cloak, index) => {
          // Steps from the middle: 0, 1 or 2. Each step makes a figure smaller and sets it 14
          // higher, as if further back: the scales are 1.75, 1.45 and 1.15, the stands at 140, 126
          // and 112. They are painted from left to right, so where two stands overlap the right
          // one is on top.
          const away = Math.abs(index - 2);
          return <g key={cloak.from}>{figureOn((index - 2) * 142, 140 - away * 14, 1.75 - away * 0.3, cloak)}</g>;
        })}
      </>
    ),
  },

  'image.turnaround_sheet': {
    glyph: Rotate3d,
    // The same figure four times, 128 apart, with its feet at 226 and a scale of 1.18. That puts
    // the top of the hair at about 57, next to the highest guide at 56. The guides are painted
    // first and run behind the figures. Each arrow is centred under its figure, so both share the
    // same step.
    scene: (tones) => (
      <Panel x={-270} y={-140} width={540} height={280}>
        {[56, 132, 208].map((y) => (
          <path key={y} d={`M20 ${y}H520`} stroke={FAINT} strokeWidth={1.5} strokeDasharray="5 6" />
        ))}
        {(['front', 'left', 'back', 'right'] as const).map((view, index) => (
          <g key={view}>
            <Figure x={78 + index * 128} y={226} scale={1.18} tones={tones} view={view} />
            <path
              d={`M${54 + index * 128} 246q24 14 48 0m-9-4 9 4-4 9`}
              fill="none"
              stroke={tones.to}
              strokeWidth={3}
              strokeLinecap="round"
              strokeLinejoin="round"
            />
          </g>
        ))}
      </Panel>
    ),
  },

  'sprite.sprite': {
    glyph: Grid3x3,
    // The eight walking frames in two rows of four. The hero keeps its own colours, so this scene
    // takes no tones.
    scene: () => (
      <>
        {range(8).map((frame) => {
          // Panels of 122 are set 134 apart, which leaves 12 between them. Frame 5 falls in the
          // second column of the second row, at -128 and 2. The block runs from -262 to 262
          // across.
          const [x, y] = [-262 + (frame % 4) * 134, -132 + Math.floor(frame / 4) * 134];
          return (
            <Panel key={frame} x={x} y={y} width={122} height={122} radius={12}>
              <PixelHero x={13} y={13} size={94} frame={frame} />
            </Panel>
          );
        })}
      </>
    ),
  },

  'sprite.sprite_editor': {
    glyph: Film,
    // The two lines divide the panel into a column of colours, the canvas and a strip of frames.
    // The strip's frames are 64 apart and the sprite in each is 50 wide in a box of 54, hence the
    // offset of 2. The third one has the outline of the chosen frame.
    scene: (tones) => (
      <Panel x={-240} y={-145} width={480} height={290}>
        <path d="M54 0V214M0 214H480" stroke={FAINT} strokeWidth={1.5} />
        {['#ff7eb6', '#ffd479', tones.from, '#46c2ff', '#8b6dff'].map((colour, swatch) => (
          <rect key={colour} x={15} y={18 + swatch * 34} width={24} height={24} rx={7} fill={colour} />
        ))}
        {range(80).map((cell) => {
          // Ten columns and eight rows, counted along the rows: cell 23 is column 3 of row 2.
          const [column, row] = [cell % 10, Math.floor(cell / 10)];
          // Only cells whose column and row add up to an even number are drawn, which makes the
          // chequered ground. Cell 23 adds up to 5 and is left out, so the panel shows through.
          // The hero is painted afterwards, over the board.
          return (column + row) % 2 ? null : (
            <rect
              key={cell}
              x={172 + column * 19}
              y={14 + row * 23.5}
              width={19}
              height={23.5}
              fill="#fff"
              opacity={0.045}
            />
          );
        })}
        <PixelHero x={172} y={10} size={192} />
        <rect x={321} y={36} width={18} height={18} fill="none" stroke="#fff" strokeWidth={2.5} />
        {range(6).map((frame) => (
          <g key={frame}>
            <rect
              x={70 + frame * 64}
              y={226}
              width={54}
              height={52}
              rx={9}
              fill="#272136"
              stroke={frame === 2 ? tones.from : 'none'}
              strokeWidth={3}
            />
            <PixelHero x={72 + frame * 64} y={227} size={50} frame={frame} />
          </g>
        ))}
        <Play x={18} y={242} size={20} color={tones.from} fill={tones.from} />
      </Panel>
    ),
  },

  'ui_icon.ui_panel': {
    glyph: PanelsTopLeft,
    // An inventory with two smaller panels beside it. The slots are 56 wide and 62 apart, and each
    // item tile of 38 sits 9 inside its slot: the sword in slot 0, the flask in slot 2 and the
    // shield in slot 5, which has the bright outline. The tiles are placed by hand, so a change to
    // the grid does not carry them along. The three gauges are filled to 104, 78 and 52 of 124.
    scene: (tones) => (
      <>
        <Panel x={-225} y={-130} width={270} height={260}>
          <rect x={14} y={14} width={242} height={36} rx={10} fill={tones.to} opacity={0.9} />
          <Lines x={30} y={28} widths={[84]} colours={['#fff']} />
          {range(12).map((slot) => (
            <rect
              key={slot}
              x={14 + (slot % 4) * 62}
              y={62 + Math.floor(slot / 4) * 62}
              width={56}
              height={56}
              rx={10}
              fill="#272136"
              stroke={slot === 5 ? tones.from : FAINT}
              strokeWidth={slot === 5 ? 3 : 1.5}
            />
          ))}
          <Tile x={23} y={71} size={38} tones={GOLD} glyph={Sword} />
          <Tile x={85} y={133} size={38} tones={SKY} glyph={Shield} />
          <Tile x={147} y={71} size={38} tones={CORAL} glyph={FlaskRound} />
        </Panel>
        <Panel x={65} y={-130} width={160} height={120}>
          {[CORAL, SKY, MINT].map((bar, line) => (
            <g key={bar.from} transform={`translate(18 ${26 + line * 28})`}>
              <rect width={124} height={12} rx={6} fill="#272136" />
              <rect width={104 - line * 26} height={12} rx={6} fill={bar.from} />
            </g>
          ))}
        </Panel>
        <Panel x={65} y={10} width={160} height={120}>
          <Lines x={18} y={22} widths={[112, 84]} />
          <rect x={18} y={70} width={124} height={34} rx={10} fill={tones.from} />
          <Lines x={52} y={83} widths={[56]} colours={['#fff']} />
        </Panel>
      </>
    ),
  },

  'ui_icon.ingame_icon': {
    glyph: Gem,
    // The gem stands third of five, so it gets the full size and the category's tones, and matches
    // the glyph on the icon.
    scene: (tones) =>
      tiles(
        [
          [KeyRound, GOLD],
          [FlaskRound, CORAL],
          [Gem, tones],
          [Shield, SKY],
          [Axe, MINT],
        ],
        138,
      ),
  },

  'ui_icon.skill_icon': {
    glyph: Swords,
    // A share of 0.5 turns the tiles into circles. The middle one has a radius of 69, so the ring
    // at 80 stays clear of it, and the neighbours begin about 92 from the centre, outside the
    // ring. The bright arc runs clockwise from the top over roughly 70 percent of the circle, its
    // end point chosen to lie on the same radius.
    scene: (tones) => (
      <>
        {tiles(
          [
            [Snowflake, SKY],
            [Flame, CORAL],
            [Zap, tones],
            [Heart, MINT],
            [Wand, GOLD],
          ],
          138,
          0.5,
        )}
        <circle r={80} fill="none" stroke="#fff" strokeOpacity={0.2} strokeWidth={5} />
        <path d="M0 -80A80 80 0 1 1 -76 25" fill="none" stroke={MOON} strokeWidth={5} strokeLinecap="round" />
      </>
    ),
  },

  'ui_icon.app_icon': {
    glyph: AppWindow,
    // One icon at several sizes, the largest in the middle. Sizes and positions are two lists
    // matched by index and need the same length. The star is drawn for an edge of 190 and scaled
    // by the tile's share of that. Opacity comes from the same share plus 0.35: about 0.67 for 60
    // and 0.88 for 100, while the 1.35 of the middle one counts as fully opaque.
    scene: (tones) =>
      [60, 100, 190, 100, 60].map((size, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a drawing never changes.
        <g key={index} transform={`translate(${[-256, -168, 0, 168, 256][index]} 0)`} opacity={size / 190 + 0.35}>
          <Tile x={-size / 2} y={-size / 2} size={size} tones={tones}>
            <g transform={`scale(${size / 190})`}>
              <path d="M95 30 151 62V128L95 160 39 128V62z" fill="#fff" opacity={0.16} />
              <path d="m95 44 14 37 37 14-37 14-14 37-14-37-37-14 37-14z" fill="#fff" />
            </g>
          </Tile>
        </g>
      )),
  },

  'three_d.ai_maker': {
    glyph: Box,
    // From wire frame to solid block: both cubes have the same size and height, with the arrow in
    // the gap between them. The darker ellipse, painted first and 8 lower, gives the ground its
    // thickness. The cubes come later, so their lower corners stand on it.
    scene: (tones) => (
      <>
        <ellipse cy={122} rx={220} ry={38} fill={mix(tones.to, NIGHT, 0.5)} />
        <ellipse cy={114} rx={220} ry={38} fill={mix(tones.to, NIGHT, 0.25)} />
        <Cube x={-88} y={4} size={86} colour={mix(tones.from, '#ffffff', 0.45)} wire />
        <path
          d="M-6 4h30m-10-10 11 10-11 10"
          fill="none"
          stroke="#fff"
          strokeWidth={5}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
        <Cube x={112} y={4} size={86} colour={tones.from} />
        <Sparkles x={168} y={-128} size={52} color={MOON} strokeWidth={1.5} />
      </>
    ),
  },

  'three_d.character_curation': {
    glyph: UserRound,
    // Three cards of 164 with 12 between them, together from -258 to 258. Each figure is placed in
    // its card's own units, so 82 is the middle. The outline of the chosen card lies inside the
    // panel, painted before the figure so that it stays behind it.
    scene: (tones) => (
      <>
        {[MINT, tones, CORAL].map((cloak, index) => (
          <Panel key={cloak.from} x={-258 + index * 176} y={-140} width={164} height={280}>
            {index === 1 && <rect width={164} height={280} rx={14} fill="none" stroke={tones.from} strokeWidth={4} />}
            {figureOn(82, 216, 1.25, cloak)}
            <Lines x={42} y={252} widths={[80]} />
          </Panel>
        ))}
      </>
    ),
  },

  'three_d.prop_curation': {
    glyph: Armchair,
    // The upper crate is painted after the two below it, which makes it rest on them. The barrel
    // and the lamp are drawn around their own foot and moved into place as groups, so their parts
    // can stay in small numbers around zero. The ground is again two ellipses, the darker one as
    // its edge.
    scene: (tones) => (
      <>
        <ellipse cy={118} rx={250} ry={42} fill={mix(tones.to, NIGHT, 0.5)} />
        <ellipse cy={110} rx={250} ry={42} fill={mix(tones.to, NIGHT, 0.25)} />
        <Cube x={-70} y={46} size={64} colour="#c98d5c" />
        <Cube x={44} y={58} size={56} colour="#a86f4c" />
        <Cube x={-10} y={-44} size={58} colour="#dda56f" />
        <g transform="translate(-172 112)">
          <ellipse cy={-6} rx={32} ry={10} fill="#4a2f3f" />
          <path d="M-30 -92Q-44 -50 -32 -6Q0 10 32 -6Q44 -50 30 -92z" fill="#8a5a4a" />
          <ellipse cy={-92} rx={30} ry={9} fill="#c98d5c" />
          <path d="M-37 -66Q0 -54 37 -66M-38 -28Q0 -16 38 -28" fill="none" stroke="#4a3a55" strokeWidth={7} />
        </g>
        <g transform="translate(160 108)">
          <path d="M-5 0V-120H5V0z" fill="#4a3a55" />
          <ellipse rx={26} ry={8} fill="#4a3a55" />
          <circle cy={-140} r={60} fill="#ffd479" opacity={0.16} />
          <path d="M-20 -118 -26 -154H26L20 -118z" fill="#ffd479" />
          <path d="M-32 -154 0 -178 32 -154z" fill="#4a3a55" />
        </g>
      </>
    ),
  },

  'three_d.environment_curation': {
    glyph: Trees,
    // An island with colours of its own, so no tones are taken. It is painted from the rock below
    // to the grass, the water, the trees and the tower. The waterfall begins at the same two
    // points where the pond meets the edge, so the two paths have to move together. On the tower
    // and its roof, a darker shape laid over the right part makes the shaded side.
    scene: () => (
      <g transform="translate(0 14)">
        <path d="M-210 24Q-150 0 0 0T210 24Q176 76 96 104L44 150 0 120-52 138-104 96Q-178 74 -210 24z" fill="#4a3556" />
        <path d="M-104 96-52 138 0 120 44 150 96 104 30 78z" fill="#2f2140" />
        <path d="M-214 22Q-160 -14 0 -14T214 22Q150 52 0 52T-214 22z" fill="#45b583" />
        <path d="M-214 22Q-150 52 0 52T214 22Q206 42 190 50Q120 70 0 68T-190 50Q-206 42 -214 22z" fill="#2c8a72" />
        <path d="M60 0Q30 20 62 30T76 54L108 52Q96 36 82 28T92 0z" fill="#6fd3ff" />
        <path d="M76 54 108 52 104 112Q92 122 82 108z" fill="#a5e5ff" opacity={0.85} />
        <Tree x={-140} y={20} scale={1.15} colour="#2f9a78" />
        <Tree x={-92} y={6} scale={0.9} colour="#37a982" />
        <Tree x={-54} y={34} scale={1.3} colour="#2f9a78" />
        <Tree x={150} y={22} scale={1.05} colour="#37a982" />
        <g transform="translate(14 18)">
          <path d="M-24 0V-92H24V0z" fill={PAPER} />
          <path d="M4 0V-92H24V0z" fill="#b9b1cb" />
          <path d="M-34 -88 0 -136 34 -88z" fill="#ff7a8a" />
          <path d="M4 -130 34 -88H4z" fill="#c9364d" />
          <path d="M-8 0V-22Q0 -32 8 -22V0z" fill="#3a2a55" />
          <circle cy={-60} r={7} fill="#ffd479" />
        </g>
      </g>
    ),
  },

  'sound.bgm': {
    glyph: Music,
    // A record on the left and a player on the right. The played part is shown twice and has to
    // agree: 13 coloured bars end near 349, and the filled track of 104 ends at 350, where the
    // knob is centred.
    scene: (tones) => (
      <>
        <Panel x={-235} y={-125} width={470} height={250} radius={20}>
          <g transform="translate(125 125)">
            <circle r={92} fill="#0f0c15" />
            {[78, 64, 50].map((radius) => (
              <circle key={radius} r={radius} fill="none" stroke="#fff" strokeOpacity={0.09} strokeWidth={1.5} />
            ))}
            <path d="M0 0 -62 -68A92 92 0 0 1 -24 -89zM0 0 62 68A92 92 0 0 1 24 89z" fill="#fff" opacity={0.07} />
            <circle r={34} fill={tones.from} />
            <path d="M0 -34A34 34 0 0 1 0 34z" fill={tones.to} />
            <circle r={6} fill="#0f0c15" />
          </g>
          <Lines x={246} y={50} widths={[150, 96]} colours={[PAPER, SOFT]} gap={24} />
          {range(24).map((bar) => {
            // The product of the two waves lies between 0 and 1 once its sign is dropped, so bars
            // are 12 to 56 high. The first one is 12, as the sine starts at zero. No chance is
            // involved, so the pattern stays the same.
            const height = 12 + 44 * Math.abs(Math.sin(bar * 0.9) * Math.cos(bar * 0.33));
            // Half the height is taken from 140, so the bars grow up and down from one middle
            // line.
            return (
              <rect
                key={bar}
                x={246 + bar * 8.2}
                y={140 - height / 2}
                width={4.5}
                height={height}
                rx={2.25}
                fill={bar < 13 ? tones.from : FAINT}
              />
            );
          })}
          <rect x={246} y={192} width={192} height={6} rx={3} fill={FAINT} />
          <rect x={246} y={192} width={104} height={6} rx={3} fill={tones.to} />
          <circle cx={350} cy={195} r={9} fill="#fff" />
        </Panel>
      </>
    ),
  },

  'sound.sfx': {
    glyph: AudioLines,
    // A burst of sound in 33 bars, an odd number, so that bar 16 stands on the middle. They are 16
    // apart and run from -261 to 261.
    scene: (tones) => (
      <>
        {range(33).map((bar) => {
          // Distance from the middle bar as a share, from -1 at the left end to 1 at the right.
          // The 16 is half of the last index and depends on the number of bars.
          const away = (bar - 16) / 16;
          // The bell curve sets the outline and the cosine makes neighbours uneven, but never
          // takes away more than 55 percent. At the ends the curve has almost vanished and about
          // 22 remains. The middle bar comes to about 172, and none can pass 252.
          const height = 22 + 230 * Math.exp(-5 * away * away) * (0.45 + 0.55 * Math.abs(Math.cos(bar * 1.3)));
          // A black copy, 4 lower and painted first, is the shadow. The bar's colour goes from a
          // lightened first tone in the middle to the plain second tone at the ends, the distance
          // without its sign being the share, which never exceeds 1.
          return (
            <g key={bar}>
              <rect x={(bar - 16) * 16 - 5} y={-height / 2 + 4} width={10} height={height} rx={5} opacity={0.25} />
              <rect
                x={(bar - 16) * 16 - 5}
                y={-height / 2}
                width={10}
                height={height}
                rx={5}
                fill={mix(mix(tones.from, '#ffffff', 0.35), tones.to, Math.abs(away))}
              />
            </g>
          );
        })}
      </>
    ),
  },

  'code.godot': {
    glyph: CodeXml,
    // The list beside the code is a tree of nodes. The first node gives 0 for the extra indent and
    // every other one 14, so the rest appear as its children. Bars start 4 above the centre of
    // their dot, which is half their height, so both line up. Nodes 0, 3 and 6 are green.
    scene: (tones) =>
      editor(
        tones,
        [0, 0, 1, 1, 2, 1, 0, 1, 1],
        range(7).map((node) => (
          <g key={node}>
            <circle cx={24 + (node && 14)} cy={66 + node * 27} r={6} fill={node % 3 ? tones.to : '#5fcf7d'} />
            <Lines x={38 + (node && 14)} y={62 + node * 27} widths={[46 + ((node * 17) % 18)]} />
          </g>
        )),
      ),
  },

  'code.unity': {
    glyph: Braces,
    // The cube stands at 65, the middle of the column of 130. With a size of 34 it reaches from 62
    // to 130, below the title line at 40 and above the first bar at 160.
    scene: (tones) =>
      editor(
        tones,
        [0, 1, 2, 2, 1, 1, 2, 1, 0],
        <>
          <Cube x={65} y={96} size={34} colour={tones.to} />
          <Lines x={22} y={160} widths={[86, 62, 76, 54]} gap={24} />
        </>,
      ),
  },

  'code.roblox_lua': {
    glyph: SquareTerminal,
    // The cubes are listed from the bottom up, so each higher one is painted over those beneath
    // it. The rows mix numbers with a colour, which makes every item a number or a string to the
    // type checker; the conversions settle which it is without changing the value.
    scene: (tones) =>
      editor(
        tones,
        [0, 1, 1, 0, 0, 1, 2, 1, 0],
        <>
          {[
            [44, 226, '#5aa9f5'],
            [84, 226, '#f0b34a'],
            [64, 184, '#ff7a8a'],
            [64, 142, tones.to],
          ].map(([x, y, colour]) => (
            <Cube key={`${x} ${y}`} x={Number(x)} y={Number(y)} size={22} colour={String(colour)} />
          ))}
          <Lines x={22} y={62} widths={[86, 62]} gap={20} />
        </>,
      ),
  },
};
