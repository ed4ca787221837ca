// What the offline planning agent hands out.
import type { ChatChoice, ChatFile } from '../sessions/chatMessage';

export const PLATFORM_CHOICES: ChatChoice[] = [
  { id: 'pc', label: 'PC', description: 'Keyboard + mouse / gamepad' },
  { id: 'mobile', label: 'Mobile', description: 'Touch-first, short sessions' },
  { id: 'console', label: 'Console', description: 'Gamepad, living-room' },
  { id: 'web', label: 'Web', description: 'Instant play, lightweight' },
];

export function conceptBriefFile(genre: string, platform: string): ChatFile {
  const content = `# Game Concept Brief

## Direction

- Genre: ${genre}
- Target platform: ${platform}

## Core loop

1. Explore the world, or meet a challenge in it.
2. Make a choice that matters.
3. See it resolved, and progress.
4. Spend the rewards on growth.

## Pillars

- Play that can be read from moment to moment
- Progress that means something
- Systems that are worth playing again

## Initial asset list

- The hero character, in 3D
- Two or three kinds of enemies
- Key art or a cover
- Interface for HUD, inventory and menus
- Sound effects for hits, pickups and the interface

*A provisional draft by the Game Planning agent (reference build).*
`;
  return {
    id: 'file_concept_brief',
    name: 'Game Concept Brief.md',
    kind: 'document',
    mime: 'text/markdown',
    sizeLabel: `${Math.max(1, Math.round(content.length / 1024))} KB`,
    content,
  };
}

export const CONCEPT_KEY_ART_FILE: ChatFile = {
  id: 'file_key_art',
  name: 'Concept Key Art.svg',
  kind: 'image',
  sizeLabel: '3 KB',
  mime: 'image/svg+xml',
  content: `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360" viewBox="0 0 640 360">
  <defs>
    <linearGradient id="sky" x1="0" y1="0" x2="1" y2="1">
      <stop offset="0" stop-color="#6c5cff" />
      <stop offset="1" stop-color="#131019" />
    </linearGradient>
  </defs>
  <rect width="640" height="360" fill="url(#sky)" />
  <text x="320" y="187" fill="white" font-family="sans-serif" font-size="22" text-anchor="middle">Concept Key Art (placeholder)</text>
</svg>
`,
};
