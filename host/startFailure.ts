// Why the application could not start, told where people are: whoever starts it with a double click sees no console.
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { errorMessage } from '../shared/errorMessage';
import { plainRefusal } from '../shared/systemRefusal';
import { nativeLocale, nativeMessages } from './nativeTexts';
import { start } from './shell/run';
import { openFile } from './shell/systemOpener';

type Reason = 'browserMissing' | 'browserForbidden' | 'browserSilent' | 'profileInUse';

/** One that people can do something about: it is told in their language. */
export class StartFailure extends Error {
  constructor(readonly reason: Reason) {
    super(nativeMessages.en[reason]);
  }
}

/** Another start of the application has brought its window to the front: there is nothing to tell. */
export class AlreadyRunning extends StartFailure {
  constructor() {
    super('profileInUse');
  }
}

interface Notice {
  title: string;
  text: string;
}

/** The ways of each system to show something without a window of our own, best first. */
function ways({ title, text }: Notice): (() => Promise<unknown>)[] {
  const page = () => showPage({ title, text });
  if (process.platform === 'win32') return [page];
  if (process.platform === 'darwin') {
    const script =
      'on run argv\nactivate\ndisplay alert (item 1 of argv) message (item 2 of argv) as critical\nend run';
    return [() => start('osascript', ['-e', script, title, text]), page];
  }
  return [
    () => start('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`]),
    () => start('kdialog', ['--title', title, '--error', text]),
    page,
  ];
}

/** In the system's browser, which may be one that the application itself can't use. */
async function showPage({ title, text }: Notice): Promise<void> {
  const written = (part: string) => part.replace(/[&<]/g, (character) => `&#${character.charCodeAt(0)};`);
  const file = join(await mkdtemp(join(tmpdir(), 'quorvel-')), 'quorvel.html');
  await writeFile(
    file,
    `<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="dark"><title>${written(title)}</title>
<body style="background:#131019;color:#F1EEF8;font:16px/1.6 system-ui,sans-serif;display:grid;place-content:center;min-height:90vh">
<main style="max-width:34rem;padding:2rem"><h1 style="font-size:28px">${written(title)}</h1><p>${written(text)}</p></main>`,
  );
  await openFile(file);
}

/** Settles once something shows it, or nothing can. */
export async function showStartFailure(error: unknown, locale: string): Promise<void> {
  if (error instanceof AlreadyRunning) return;
  const texts = nativeMessages[nativeLocale(locale)];
  const text = error instanceof StartFailure ? texts[error.reason] : plainRefusal(errorMessage(error));
  // Keeps the process alive until the message is shown: the program that shows it doesn't.
  const staying = setInterval(() => {}, 1_000);
  for (const show of ways({ title: texts.startFailed, text })) {
    const isShown = await show().then(
      () => true,
      () => false,
    );
    if (isShown) break;
  }
  clearInterval(staying);
}
