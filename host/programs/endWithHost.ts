import type { ChildProcess } from 'node:child_process';
import type { Writable } from 'node:stream';
import { startProgram } from './startProgram';

/**
 * A watchdog: keeps a list of process groups until its input ends, as it does when the host is gone, and then kills
 * those left.
 */
const GUARD = `
trap '' HUP INT TERM
groups=
while read -r change id; do
  kept=
  for group in $groups; do [ "$group" = "$id" ] || kept="$kept $group"; done
  groups=$kept
  [ "$change" = end ] || groups="$groups $id"
done
[ -n "$groups" ] || exit
for group in $groups; do kill -TERM "-$group"; done
sleep 2
for group in $groups; do kill -KILL "-$group"; done
`;

let guard: Writable | undefined;

/**
 * Makes sure that a program doesn't outlive the host, even one that is killed. It must have been started as the leader of
 * a process group. Windows does the same by itself, though not to what the program has started.
 */
export function endWithHost(child: ChildProcess): void {
  if (process.platform === 'win32' || child.pid === undefined) return;
  const { pid } = child;
  guard ??= startGuard();
  guard.write(`start ${pid}\n`);
  child.once('close', () => guard?.write(`end ${pid}\n`));
}

function startGuard(): Writable {
  const child = startProgram('/bin/sh', ['-c', GUARD], {
    cwd: '/',
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const input = child.stdin!;
  const forget = () => {
    guard = undefined;
  };
  child.once('error', forget).once('exit', forget).unref();
  input.on('error', () => {});
  // Neither it nor its pipe keeps the host alive.
  (input as Writable & { unref(): void }).unref();
  return input;
}
