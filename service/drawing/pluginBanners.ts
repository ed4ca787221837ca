// The banners of the plugin catalogue: each shows what its plugin makes, put together from the finished pieces in
// `service/art`. Cards let the lower half fade out, so what matters stands above it.
import { readFileSync } from 'node:fs';
import sharp from 'sharp';
import type { ServerPluginKey } from '../../renderer/core/plugins/pluginTypes';
import { artFile } from '../generation/art';
import type { CatalogPlugin } from '../pluginCatalog';

const WIDTH = 960;
const HEIGHT = 540;

const source = (file: string) => {
  const type = file.endsWith('.png') ? 'png' : 'jpeg';
  return `data:image/${type};base64,${readFileSync(artFile(file), 'base64')}`;
};

const image = (file: string, x: number, y: number, width: number, height = width, part = 'xMidYMid') =>
  `<image href="${source(file)}" x="${x}" y="${y}" width="${width}" height="${height}" preserveAspectRatio="${part} slice"/>`;

/** Out of focus and dim, behind what the plugin makes. */
const behind = (picture: string, light = 0.6) =>
  `<g filter="url(#far)" opacity="${light}">${image(`pictures/${picture}.jpg`, -40, -60, 1040, 660)}</g>`;

/** Upright, or turned around its middle. */
const panel = (x: number, y: number, width: number, height: number, inside: string, angle = 0) =>
  `<g transform="rotate(${angle} ${x + width / 2} ${y + height / 2}) translate(${x} ${y})"><rect width="${width}" height="${height}" rx="16" fill="#1c1826" filter="url(#shadow)"/>${inside}<rect x=".75" y=".75" width="${width - 1.5}" height="${height - 1.5}" rx="15.25" fill="none" stroke="#fff" stroke-opacity=".16" stroke-width="1.5"/></g>`;

/** A picture with round corners; only the upper ones where more follows below. */
function framed(picture: string, x: number, y: number, width: number, height: number, below = 0): string {
  const id = `frame-${x}-${y}-${width}-${height}-${below}`;
  return `<clipPath id="${id}"><rect x="${x}" y="${y}" width="${width}" height="${height + below}" rx="16"/></clipPath><g clip-path="url(#${id})">${image(`pictures/${picture}`, x, y, width, height, 'xMidYMin')}</g>`;
}

/** The picture at the top of a panel. */
const cover = (picture: string, width: number, height: number) => framed(picture, 0, 0, width, height, 20);

const bar = (x: number, y: number, width: number, colour = '#6f6590', height = 9) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${height / 2}" fill="${colour}"/>`;

const lines = (x: number, y: number, widths: number[], colour?: string) =>
  widths.map((width, index) => bar(x, y + index * 20, width, colour)).join('');

/** How loud a sound is over its time; it has been played up to a share of it. */
const wave = (x: number, y: number, width: number, height: number, played = 1, colour = '#7fe08a') =>
  Array.from({ length: Math.floor(width / 9) }, (_, index) => {
    const loud = Math.abs(Math.sin(index * 0.83) * Math.cos(index * 0.31)) * 0.8 + 0.2;
    const high = height * loud;
    const tone = (index * 9) / width < played ? colour : '#6f6590';
    return `<rect x="${x + index * 9}" y="${y - high / 2}" width="5" height="${high}" rx="2.5" fill="${tone}"/>`;
  }).join('');

/** Side by side around the middle, the outer ones smaller. */
const fan = (files: string[], size: number, y: number) => {
  const middle = (files.length - 1) / 2;
  return files
    .map((file, index) => {
      const away = Math.abs(index - middle);
      const own = size * (1 - away * 0.14);
      const x = WIDTH / 2 + (index - middle) * size * 1.06 - own / 2;
      return `<g filter="url(#shadow)">${image(`icons/${file}.png`, x, y + (size - own) / 2, own)}</g>`;
    })
    .join('');
};

const CODE = ['#b7a5ff', '#5aa9f5', '#5fcf7d', '#f0b34a'];

/** A script beside the game that runs it. */
const editor = (picture: string, indents: number[]) =>
  panel(
    150,
    44,
    660,
    400,
    `${indents
      .map((indent, line) => {
        const x = 34 + indent * 26;
        const first = 44 + ((line * 37) % 50);
        return (
          bar(x, 40 + line * 30, first, CODE[line % 4]) + bar(x + first + 10, 40 + line * 30, 60 + ((line * 53) % 70))
        );
      })
      .join('')}${framed(picture, 310, 14, 336, 372)}`,
  );

const figure = (name: string, x: number, y: number, width: number, height: number) =>
  `<ellipse cx="${x + width / 2}" cy="${y + height * 0.96}" rx="${width * 0.36}" ry="${width * 0.07}" opacity=".4" filter="url(#soft)"/>${image(`pictures/${name}-figure.png`, x, y, width, height)}`;

/** The ground of a viewport, up to its horizon. */
const ground = `<g stroke="#b7a5ff" stroke-opacity=".28" stroke-width="1.5">${Array.from({ length: 25 }, (_, index) => `<path d="M480 150L${(index - 12) * 190 + 480} 560"/>`).join('')}${[176, 196, 222, 256, 300, 356, 428, 520].map((y) => `<path d="M0 ${y}H960"/>`).join('')}</g>`;

/** Frames of a pixel sprite, enlarged so that every pixel stays one. */
async function frames(sheet: string, shown: number[], size: number, y: number): Promise<string> {
  const file = sharp(artFile(`sprites/${sheet}-sheet.png`));
  const { height: side = 64 } = await file.metadata();
  const drawn = shown.map(async (frame, index) => {
    const one = await file
      .clone()
      .extract({ left: frame * side, top: 0, width: side, height: side })
      .resize(size, size, { kernel: 'nearest' })
      .png()
      .toBuffer();
    const x = WIDTH / 2 + (index - shown.length / 2) * size * 0.98;
    return `<image href="data:image/png;base64,${one.toString('base64')}" x="${x}" y="${y}" width="${size}" height="${size}"/>`;
  });
  return (await Promise.all(drawn)).join('');
}

const scenes: Record<ServerPluginKey, () => string | Promise<string>> = {
  PLAN_AGENT: () =>
    behind('alchemist-workshop') +
    panel(130, 96, 230, 300, cover('lantern-keeper-portrait.jpg', 230, 170) + lines(20, 196, [130, 180, 160]), -7) +
    panel(600, 96, 230, 300, cover('treasure-vault.jpg', 230, 170) + lines(20, 196, [150, 120, 180]), 7) +
    panel(
      310,
      40,
      340,
      420,
      cover('lighthouse-isle-at-dusk.jpg', 340, 190) +
        bar(26, 216, 190, '#f1eef8', 14) +
        lines(26, 250, [288, 260, 280, 170]),
    ),
  ART_GENERATOR: () => image('pictures/lantern-city-at-night.jpg', 0, 0, WIDTH, HEIGHT),
  CURATION_CHARACTER_TURNAROUND_GENERATOR: () => image('turnarounds/sky-courier.jpg', 0, 0, WIDTH, HEIGHT),
  CURATION_SPRITE_SHEET_GENERATOR: async () =>
    behind('windmill-meadow', 0.7) + (await frames('lantern-keeper-run', [0, 2, 4, 6], 256, 70)),
  CURATION_UI_GENERATOR: () =>
    behind('treasure-vault') +
    `<g filter="url(#shadow)">${image('icons/panels-stone.png', 50, 24, 410)}${image('icons/panels-wood.png', 500, 24, 410)}</g>`,
  CURATION_INGAME_ICON_GENERATOR: () =>
    behind('crystal-cave') + fan(['item-key', 'item-blue-potion', 'item-spellbook', 'item-sword', 'item-gem'], 190, 90),
  CURATION_SKILL_ICON_GENERATOR: () =>
    behind('volcano-fortress') +
    fan(['skill-heal', 'skill-ice', 'skill-fire', 'skill-lightning', 'skill-portal'], 190, 84),
  CURATION_GAME_ICON_GENERATOR: () =>
    behind('airships-over-morning-clouds', 0.5) +
    fan(['app-lighthouse-isle', 'app-lantern-keeper', 'app-brass-airship'], 250, 54),
  GENERAL_3D_GENERATOR: () =>
    ground +
    figure('sky-courier', 170, 60, 200, 356) +
    figure('lantern-keeper', 590, 50, 370, 370) +
    figure('crystal-golem', 290, 16, 410, 410),
  CURATION_SOUND_BGM_GENERATOR: () =>
    behind('aurora-over-the-ice') +
    panel(120, 70, 220, 220, framed('snow-village.jpg', 0, 0, 220, 220), -5) +
    panel(620, 70, 220, 220, framed('desert-oasis.jpg', 0, 0, 220, 220), 5) +
    panel(340, 36, 280, 330, cover('aurora-over-the-ice.jpg', 280, 240) + wave(24, 286, 232, 48, 0.45)),
  CURATION_SOUND_SFX_GENERATOR: () =>
    behind('treasure-vault', 0.45) +
    wave(60, 190, 840, 250, 1, '#37c2a6') +
    `<g filter="url(#shadow)">${image('icons/item-coin-bag.png', 170, 84, 200)}${image('icons/item-bomb.png', 375, 70, 220)}${image('icons/item-sword.png', 600, 84, 200)}</g>`,
  CURATION_SOUND_VOICE_GENERATOR: () =>
    behind('snow-village') +
    image('pictures/sky-courier-figure.png', 110, 30, 330, 587) +
    panel(450, 70, 380, 84, wave(28, 42, 324, 52, 0.6)) +
    panel(490, 178, 300, 84, wave(28, 42, 244, 44, 0, '#7fe08a')),
  CURATION_SOUND_CODE_GENERATOR: () =>
    behind('sunken-temple') +
    panel(
      190,
      50,
      580,
      300,
      [0, 1, 1, 2, 1, 0]
        .map(
          (indent, line) =>
            bar(34 + indent * 26, 36 + line * 26, 90 + ((line * 61) % 150), CODE[line % 4]) +
            bar(290 + ((line * 41) % 40), 36 + line * 26, 70 + ((line * 29) % 90)),
        )
        .join('') + wave(34, 240, 512, 70, 0.5),
    ),
  GODOT_VIBE_CODING_AGENT: () =>
    behind('autumn-forest-path') + editor('autumn-forest-path.jpg', [0, 0, 1, 1, 2, 1, 0, 1, 1, 2, 1]),
  UNITY_VIBE_CODING_AGENT: () =>
    behind('ruins-in-the-jungle') + editor('sky-courier-and-airship.jpg', [0, 1, 2, 2, 1, 1, 2, 3, 2, 1, 0]),
  LUA_VIBE_CODING_AGENT: () =>
    behind('harbour-in-the-morning') + editor('harbour-in-the-morning.jpg', [0, 1, 1, 0, 0, 1, 2, 1, 0, 0, 1]),
};

const drawn = new Map<string, Promise<Buffer>>();

async function draw({ pluginKey, tint: [from, to] }: CatalogPlugin): Promise<Buffer> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}"><defs><radialGradient id="near" cx=".2" cy="0" r=".9"><stop stop-color="${from}" stop-opacity=".75"/><stop offset="1" stop-color="${from}" stop-opacity="0"/></radialGradient><radialGradient id="wide" cx=".9" cy="1" r=".9"><stop stop-color="${to}" stop-opacity=".85"/><stop offset="1" stop-color="${to}" stop-opacity="0"/></radialGradient><filter id="far"><feGaussianBlur stdDeviation="7"/><feComponentTransfer><feFuncA type="linear" slope="0" intercept="1"/></feComponentTransfer></filter><filter id="soft" x="-50%" y="-100%" width="200%" height="300%"><feGaussianBlur stdDeviation="6"/></filter><filter id="shadow" x="-20%" y="-20%" width="140%" height="150%"><feDropShadow dx="0" dy="10" stdDeviation="12" flood-opacity=".5"/></filter></defs><path fill="#1c1826" d="M0 0h960v540H0z"/><path fill="url(#near)" d="M0 0h960v540H0z"/><path fill="url(#wide)" d="M0 0h960v540H0z"/>${await scenes[pluginKey]()}</svg>`;
  return sharp(Buffer.from(svg), { unlimited: true }).webp({ quality: 82 }).toBuffer();
}

export function pluginBanner(plugin: CatalogPlugin): Promise<Buffer> {
  const banner = drawn.get(plugin.pluginKey) ?? draw(plugin);
  drawn.set(plugin.pluginKey, banner);
  return banner;
}
