// The icons and banners of the plugin catalogue: one white glyph on the colours of its kind, light from above.
import type { pluginCatalog } from '../pluginCatalog';

type Art = Pick<(typeof pluginCatalog)[number], 'tint' | 'glyph'>;

const lines = 'fill="none" stroke="#fff" stroke-linecap="round" stroke-linejoin="round"';

export const pluginIcon = ({ tint: [from, to], glyph }: Art): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 48 48"><defs><linearGradient id="tint" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><linearGradient id="light" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".22"/><stop offset=".5" stop-color="#fff" stop-opacity="0"/></linearGradient></defs><rect width="48" height="48" rx="13" fill="url(#tint)"/><rect width="48" height="48" rx="13" fill="url(#light)"/><g transform="translate(12 12)" stroke-width="1.8" ${lines}>${glyph}</g></svg>`;

export const pluginBanner = ({ tint: [from, to], glyph }: Art): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540" viewBox="0 0 960 540"><defs><radialGradient id="near" cx=".2" cy="0" r=".9"><stop stop-color="${from}" stop-opacity=".75"/><stop offset="1" stop-color="${from}" stop-opacity="0"/></radialGradient><radialGradient id="far" cx=".9" cy="1" r=".9"><stop stop-color="${to}" stop-opacity=".85"/><stop offset="1" stop-color="${to}" stop-opacity="0"/></radialGradient></defs><path fill="#1c1826" d="M0 0h960v540H0z"/><path fill="url(#near)" d="M0 0h960v540H0z"/><path fill="url(#far)" d="M0 0h960v540H0z"/><g transform="translate(560 -60) scale(24)" stroke-width=".5" opacity=".16" ${lines}>${glyph}</g><g transform="translate(372 162) scale(9)" stroke-width="1.3" ${lines}>${glyph}</g></svg>`;
