/*
 * Checks what the folder dialog, the start failure message and the system opener pass to the
 * desktop's programs, and what they make of the replies. PATH names one temporary folder, so a
 * program exists only once `play` has written it there; argumentsOf then reads what it was given.
 * The scripts stay from test to test: the first test needs to begin with none, and later ones
 * replace those they depend on.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { StartFailure, showStartFailure } from '../startFailure';
import { pickFolder } from './folderDialog';
import { openExternal, revealItem } from './systemOpener';

// The desktop's programs are played by scripts that write down their arguments.
describe.runIf(process.platform === 'linux')('the desktop', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-desktop-'));
  // printf repeats its format for each argument, which gives one line apiece. The log is written
  // before the script's own part, so it is there even if that fails or hangs, and each run
  // overwrites the one before.
  const play = (program: string, script: string) => {
    writeFileSync(join(folder, program), `#!/bin/sh\nprintf '%s\\n' "$@" > "${folder}/${program}.log"\n${script}\n`);
    chmodSync(join(folder, program), 0o755);
  };
  const argumentsOf = (program: string) =>
    readFileSync(join(folder, `${program}.log`), 'utf8')
      .trimEnd()
      .split('\n');

  beforeAll(() => vi.stubEnv('PATH', folder));
  afterAll(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });

  it('asks for a folder with whatever dialog there is', async () => {
    // Has to arrive as one argument. On a command line its quotes would end the title early and
    // --multiple would become an option.
    const title = 'Choisir "$(touch injected)" --multiple';
    await expect(pickFolder({ title, owner: 0 })).rejects.toThrow('install zenity or kdialog');
    play('kdialog', 'echo "/home/me/내 게임/"');
    expect(await pickFolder({ title, owner: 0 })).toBe('/home/me/내 게임');
    expect(argumentsOf('kdialog').slice(0, 2)).toEqual(['--title', title]);
    // Exit code 1 means cancelled, so the result is null and no error. kdialog is still there, but
    // zenity is preferred.
    play('zenity', 'exit 1');
    expect(await pickFolder({ title, owner: 0 })).toBeNull();
    expect(argumentsOf('zenity').slice(0, 3)).toEqual(['--file-selection', '--directory', `--title=${title}`]);
    // 0x400002 is 4194304 + 2 = 4194306, the decimal form expected in --attach below.
    play('xprop', 'echo "_NET_ACTIVE_WINDOW(WINDOW): window id # 0x400002"');
    play('zenity', 'exec /bin/sleep 600');
    const forgotten = pickFolder({ title, owner: 0 });
    // The first dialog must be running before its script is replaced, or it would run the second
    // one. Asking again then settles the first with null, long before its 600 seconds are over.
    await vi.waitFor(() => expect(argumentsOf('zenity').at(-1)).toBe('--attach=4194306'));
    play('zenity', 'echo /home/me/second');
    expect(await pickFolder({ title, owner: 0 })).toBe('/home/me/second');
    expect(await forgotten).toBeNull();
    play('zenity', 'echo "cannot open display" >&2; exit 255');
    await expect(pickFolder({ title, owner: 0 })).rejects.toThrow('The folder dialog failed. cannot open display');
  });

  it('tells why the application did not start, in the language of the person, with whatever there is', async () => {
    // With both dialogs failing, the message falls back to a page that xdg-open is given as a
    // file.
    play('zenity', 'exit 1');
    play('kdialog', 'exit 1');
    play('xdg-open', '');
    await showStartFailure(new Error('a < b'), 'fr_FR');
    const page = readFileSync(argumentsOf('xdg-open')[0] ?? '', 'utf8');
    // The message is escaped for HTML: "<" has the character code 60.
    expect(page).toContain('Impossible de démarrer Quorvel Desktop</h1><p>a &#60; b</p>');
    play('zenity', '');
    await showStartFailure(new StartFailure('browserMissing'), 'ko');
    expect(argumentsOf('zenity').at(-1)).toContain('이 컴퓨터에 Chromium');
  });

  it('hands addresses and files over as arguments', async () => {
    play('xdg-open', '');
    await openExternal('https://quorvel.test/?a=1&b=$(touch injected)');
    // The address stays one argument, with its & and $ as they were; only the space is encoded.
    expect(argumentsOf('xdg-open')).toEqual(['https://quorvel.test/?a=1&b=$(touch%20injected)']);
    play('dbus-send', '');
    await revealItem('/home/me/a, b/한.png');
    // dbus-send separates the elements of an array by commas, so a comma in the path must become
    // %2C or it would split the address in two. The Korean letter becomes its three UTF-8 bytes.
    expect(argumentsOf('dbus-send').at(-2)).toBe('array:string:file:///home/me/a%2C%20b/%ED%95%9C.png');
    // When the file manager can't be asked, the folder that holds the file is opened instead, as a
    // plain path without any encoding.
    play('dbus-send', 'exit 1');
    await revealItem('/home/me/a, b/한.png');
    expect(argumentsOf('xdg-open')).toEqual(['/home/me/a, b']);
    play('xdg-open', 'exit 3');
    await expect(openExternal('https://quorvel.test/')).rejects.toThrow('xdg-open ended with code 3');
    expect(existsSync('injected')).toBe(false);
  });
});
