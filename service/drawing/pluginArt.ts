// The icons of the plugin catalogue: one white glyph on the colours of its kind, light from above.
import type { pluginCatalog } from '../pluginCatalog';

type Art = Pick<(typeof pluginCatalog)[number], 'tint' | 'glyph'>;

const lines = 'fill="none" stroke="#fff" stroke-linecap="round" stroke-linejoin="round"';

export const pluginIcon = ({ tint: [from, to], glyph }: Art): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 48 48"><defs><linearGradient id="tint" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><linearGradient id="light" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".22"/><stop offset=".5" stop-color="#fff" stop-opacity="0"/></linearGradient></defs><rect width="48" height="48" rx="13" fill="url(#tint)"/><rect width="48" height="48" rx="13" fill="url(#light)"/><g transform="translate(12 12)" stroke-width="1.8" ${lines}>${glyph}</g></svg>`;
