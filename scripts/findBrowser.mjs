// Finds the Chromium-family browser of this computer. Needs nothing but Node.js: it runs before any package is there.
import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';

const { env, platform } = process;

/**
 * Names on PATH, best first. Snap browsers come last, under Ubuntu's name too: they can't read hidden folders, such as
 * the application's profile.
 */
const commands = {
  linux: [
    'chromium',
    'google-chrome',
    'google-chrome-stable',
    'microsoft-edge',
    'microsoft-edge-stable',
    'chromium-browser',
  ],
  win32: ['chrome.exe', 'msedge.exe', 'chromium.exe'],
  darwin: ['chromium', 'google-chrome'],
};

const places = {
  linux: () => ['/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge', '/snap/bin/chromium'],
  win32: () =>
    [
      ['Google', 'Chrome', 'Application', 'chrome.exe'],
      ['Chromium', 'Application', 'chrome.exe'],
      ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
    ].flatMap((path) =>
      [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter(Boolean).map((base) => join(base, ...path)),
    ),
  darwin: () =>
    ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
      ['/Applications', join(homedir(), 'Applications')].map((base) =>
        join(base, `${name}.app/Contents/MacOS/${name}`),
      ),
    ),
};

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

const onPath = (command) =>
  (env.PATH ?? '')
    .split(delimiter)
    .filter((folder) => isAbsolute(folder) && folder !== '/snap/bin')
    .map((folder) => join(folder, command))
    .find(isProgram);

/** The path of the browser's program, or null. `QUORVEL_BROWSER` (a path, or a name on PATH) decides alone. */
export function findBrowser() {
  const wanted = env.QUORVEL_BROWSER;
  if (wanted) return (isAbsolute(wanted) ? isProgram(wanted) && wanted : onPath(wanted)) || null;
  const system = platform in commands ? platform : 'linux';
  return commands[system].map(onPath).find(Boolean) ?? places[system]().find(isProgram) ?? null;
}
