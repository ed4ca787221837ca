import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// The theme's own scales (theme.css), so that for example `text-caption` counts as a font size and not as a colour.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['h1', 'h2', 'h3', 'body', 'label', 'caption'],
      shadow: ['card', 'pop', 'button', 'glow'],
      spacing: ['control', 'control-sm'],
    },
  },
});

/** Joins class names; of two utilities that set the same thing the later one wins, so a caller's class overrides. */
export function classNames(...parts: ClassValue[]): string {
  const given = parts.filter(Boolean);
  // One part alone overrides nothing, and the first merge takes long: the application's first frame does without.
  return given.length > 1 ? merge(clsx(given)) : clsx(given);
}
