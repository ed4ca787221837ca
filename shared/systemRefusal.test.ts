import { readFile, rename } from 'node:fs/promises';
import { expect, it } from 'vitest';
import { plainRefusal } from './systemRefusal';

it.each([
  ['a project that is in use', "EBUSY: resource busy or locked, rename '/games/rogue' -> '/games/.quorvel-partial-1'"],
  ['a file that may not be renamed', "EACCES: permission denied, rename '/games/rogue' -> '/games/b.txt'"],
  ['a name that is taken', "EEXIST: file already exists, link '/games/a.txt' -> '/games/rogue'"],
  ['a new text that may not take its place', "EPERM: not permitted, rename '/a/.quorvel-partial-1' -> '/games/rogue'"],
  ['a copy without room', "ENOSPC: no space left, copyfile '/usb/a.glb' -> '/games/rogue/.quorvel-partial-1'"],
  ['a text without room', "ENOSPC: no space left on device, write '/games/rogue/.quorvel-partial-1'"],
])('names the place that a refusal is about: %s', (_, message) => {
  expect(plainRefusal(message)).toMatch(/^[A-Z][a-z ]+: \/games\/rogue$/);
});

it("says in a sentence what the system's own messages say, and leaves others alone", async () => {
  for (const refused of [readFile("/it's/none"), rename("/it's/none", '/else')]) {
    const { message } = (await refused.catch((error: unknown) => error)) as Error;
    expect(plainRefusal(message)).toBe("This file or folder does not exist: /it's/none");
  }
  expect(plainRefusal('ENOSPC: no space left on device, write')).toBe('The disk is full.');
  expect(plainRefusal('spawn /opt/my godot ENOENT')).toBe('This program could not be started: /opt/my godot');
  expect(plainRefusal("TODO: call it 'x'")).toBe("TODO: call it 'x'");
});
