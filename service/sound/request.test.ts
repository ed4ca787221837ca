/*
 * Checks which effect or mood a prompt in English, Korean or French leads to, and that a keyword
 * inside a longer word doesn't count.
 */
import { expect, it } from 'vitest';
import { effectOf } from './effects';
import { moodOf } from './music';

// The last row pins the answer for a prompt without a known word.
it.each([
  ['Rain on a window', 'water'], // no "win"
  ['A castle gate opens', 'door'], // no "cast"
  ['A white bird takes a hit', 'hit'],
  ['발소리', 'footsteps'],
  ['Une porte qui grince', 'door'],
  ['Something new', 'click'],
])('hears that "%s" is %s', (prompt, effect) => expect(effectOf(prompt)).toBe(effect));

it.each([
  ['A knight at home', 'calm'], // no "night"
  ['긴장되는', 'tense'],
  ['Épique', 'epic'],
  ['8-bit', 'retro'],
])('hears that "%s" is %s', (prompt, mood) => expect(moodOf(prompt).name).toBe(mood));
