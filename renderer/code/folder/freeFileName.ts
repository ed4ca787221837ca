import { safeFileName, splitFileExtension } from '../../projects/model/files/fileNames';

/** The name as a file can have it; with a number where a neighbour has it already. */
export function freeFileName(name: string, neighbours: readonly string[]): string {
  const taken = new Set(neighbours.map((neighbour) => neighbour.normalize().toLowerCase()));
  const wanted = safeFileName(name);
  const { base, extension } = splitFileExtension(wanted);
  let free = wanted;
  for (let n = 2; taken.has(free.normalize().toLowerCase()); n += 1) free = `${base} (${n})${extension}`;
  return free;
}
