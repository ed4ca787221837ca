import { setTimeout as pause } from 'node:timers/promises';
import type { CheckedPage } from './checkedPage';
import { type LanguageServerSmokeResult, runLanguageServerSmoke } from './runLanguageServerSmoke';
import { demand, type SelfCheck, userDataOf } from './selfCheck';

export interface RuntimeSmokeResult {
  terminalExecutionAndReplay: true;
  languageServers: LanguageServerSmokeResult;
}

const WORD = 'quorvel-terminal-smoke';
const COMMAND_MS = 15_000;

/** The programs that the code workbench lives on: a shell and both language servers. */
export async function runRuntimeSmoke(check: SelfCheck): Promise<RuntimeSmokeResult> {
  const { page } = check;
  // The shell that this system has. The command means the same in each of them.
  const session = await page.invoke('quorvel:code', 'terminalCreate', { cwd: userDataOf(check), shellType: '' });
  const sessionId = session.id;
  try {
    await page.invoke('quorvel:code', 'terminalRun', { sessionId, command: `echo '${WORD}'` });
    demand(await hasPrinted(page, sessionId), 'Packaged terminal did not execute or preserve its output.');
  } finally {
    await page.invoke('quorvel:code', 'terminalDispose', { sessionId });
  }
  await demandPseudoTerminal(check);
  return { terminalExecutionAndReplay: true, languageServers: await runLanguageServerSmoke(check) };
}

/** Pseudo-terminals need the package's native module. */
async function demandPseudoTerminal(check: SelfCheck): Promise<void> {
  const { id } = await check.page.invoke('quorvel:code', 'ptyCreate', { root: userDataOf(check), shell: '' });
  const showsPrompt = async () => (await check.page.invoke('quorvel:code', 'ptySnapshot', { id })).data !== '';
  try {
    for (const end = Date.now() + COMMAND_MS; !(await showsPrompt()); await pause(100)) {
      demand(Date.now() < end, 'The shell of a packaged terminal showed no prompt.');
    }
  } finally {
    await check.page.invoke('quorvel:code', 'ptyDispose', { id });
  }
}

async function hasPrinted(page: CheckedPage, sessionId: string): Promise<boolean> {
  for (const end = Date.now() + COMMAND_MS; Date.now() < end; await pause(100)) {
    const { busy, lines } = await page.invoke('quorvel:code', 'terminalSnapshot', { sessionId });
    if (!busy) return lines.some(({ kind, text }) => kind === 'stdout' && text.includes(WORD));
  }
  return false;
}
