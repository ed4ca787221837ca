/*
 * Types the Vite plugin that serves rooms' texts by language.
 */
import type { Plugin } from 'vite';

export const textsPlugin: Plugin;
