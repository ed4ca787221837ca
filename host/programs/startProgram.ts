import { type ChildProcess, type SpawnOptions, type StdioOptions, spawn } from 'node:child_process';
import { openSync } from 'node:fs';

/**
 * File descriptors that programs would inherit. Node opens its own close-on-exec; node-pty doesn't, and whoever
 * inherits a terminal's can type into it and keeps its jobs alive.
 */
const leaking = new Set<number>();
let nowhere: number | undefined;

/** From here on no program gets this descriptor, until the returned function is called. */
export function keepFromPrograms(descriptor: number): () => void {
  leaking.add(descriptor);
  return () => void leaking.delete(descriptor);
}

/** For programs that somebody else starts and that therefore have to close them. */
export const leakingDescriptors = (): number[] => [...leaking];

/** Every program that the host starts is started here. */
export function startProgram(program: string, args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  return spawn(program, args, { ...options, stdio: withoutLeaks(options.stdio) });
}

function withoutLeaks(stdio: StdioOptions = 'pipe'): StdioOptions {
  const wanted = typeof stdio === 'string' ? [stdio, stdio, stdio] : stdio;
  if (leaking.size === 0) return wanted;
  nowhere ??= openSync('/dev/null', 'r+');
  const count = Math.max(wanted.length, Math.max(...leaking) + 1);
  return Array.from({ length: count }, (_, index) => wanted[index] ?? (leaking.has(index) ? nowhere : 'ignore'));
}
