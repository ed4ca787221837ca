/*
 * Checks that all starts read one secret from a file, and that ProfileLock.take lets one holder
 * through at a time. The secret's test makes a single file operation fail and leaves the others
 * real. The lock's tests use real sockets: one kills a holder in a process of its own and lets
 * eight starts race for what it left, the other keeps eight takers coming and going.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { buildProgram } from '../testing/buildProgram';
import { lacks } from '../testing/lacks';
import { ProfileLock, secretOf } from './profileLock';

// With `spy` the real functions stay in place until a test replaces one, also for the modules
// under test.
vi.mock('node:fs/promises', { spy: true });

// EISDIR is not EEXIST, so a failing link sends secretOf to its second way, replacing the file
// with the draft.
it.each([
  ['others hold each new file', 'rm', 'EBUSY'],
  ['the disk has no hard links', 'link', 'EISDIR'],
] as const)('agrees with all who come about one secret, also where %s', async (_, operation, code) => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-secret-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  vi.mocked(fs[operation]).mockRejectedValue(Object.assign(new Error(code), { code }));
  onTestFinished(() => void vi.mocked(fs[operation]).mockRestore());
  const file = join(folder, 'holder');
  const secret = await secretOf(file);
  expect(secret).toMatch(/^[\da-f-]{36}$/);
  // A draft that can't be removed may still lie beside the file, so the folder is compared with
  // its own earlier listing. The second call must find the file and write no new draft.
  const written = readdirSync(folder);
  expect(await secretOf(file)).toBe(secret);
  expect(readdirSync(folder)).toEqual(written);
});

it.skipIf(lacks.ownPipes)('lets one of many through that start at once, also after a kill', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // Too long for the address of a socket.
  const profile = join(folder, 'a-long-name'.repeat(12), 'browser');
  const program = await buildProgram(
    `
      import { ProfileLock } from './profileLock';
      await ProfileLock.take(process.argv[2], () => true);
      console.log('taken');
      setInterval(() => {}, 1000);`,
    import.meta.dirname,
    folder,
  );
  for (let round = 0; round < 3; round++) {
    const killed = spawn(process.execPath, [program, profile], { stdio: ['ignore', 'pipe', 'inherit'] });
    await once(killed.stdout, 'data');
    // The killed holder can't tidy up, so where the lock is a socket file, the eight starts below
    // find a stale one.
    killed.kill('SIGKILL');
    await once(killed, 'exit');
    // The winner answers that the profile is in use, so the other seven get null soon instead of
    // waiting out their patience.
    const locks = await Promise.all(Array.from({ length: 8 }, () => ProfileLock.take(profile, () => true)));
    const taken = locks.filter((lock) => lock !== null);
    expect(taken).toHaveLength(1);
    // Without this the next round's eight would all meet this holder, and none would get through.
    taken[0]?.release();
  }
});

it.skipIf(lacks.ownPipes)('never lets two through while some leave and others come', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-lock-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  let holders = 0;
  const come = async () => {
    for (let times = 0; times < 20; times++) {
      // Whoever is about to end is waited for.
      const lock = await ProfileLock.take(folder, () => false);
      // Null means that patience ran out. Such a turn is skipped, since the test counts holders at
      // the same time, not turns.
      if (!lock) continue;
      holders += 1;
      // Nothing is awaited between raising the count and checking it, so a second holder shows up
      // as 2.
      expect(holders).toBe(1);
      await new Promise((resolve) => setTimeout(resolve, Math.random() * 5));
      holders -= 1;
      lock.release();
    }
  };
  await Promise.all(Array.from({ length: 8 }, come));
});
