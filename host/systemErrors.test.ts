import { expect, it } from 'vitest';
import { readableError } from './systemErrors';

it.each([
  ['a project that is in use', 'EBUSY', '/games/rogue', '/games/.quorvel-partial-1', '/games/rogue'],
  ['a file that may not be renamed', 'EACCES', '/games/a.txt', '/games/b.txt', '/games/a.txt'],
  ['a name that is taken', 'EEXIST', '/games/a.txt', '/games/b.txt', '/games/b.txt'],
  ['a new text that may not take its place', 'EPERM', '/games/.quorvel-partial-1', '/games/a.txt', '/games/a.txt'],
  ['a copy without room', 'ENOSPC', '/games/a.glb', '/usb/.quorvel-partial-1', '/usb'],
  ['a text without room', 'ENOSPC', '/games/.quorvel-partial-1', undefined, '/games'],
])('names the place that a refusal is about: %s', (_, code, path, dest, told) => {
  const refusal = Object.assign(new Error(code), { code, syscall: 'rename', path, dest });
  expect((readableError(refusal) as Error).message).toMatch(new RegExp(`: ${told} \\(${code}\\)$`));
});
