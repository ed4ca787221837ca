// The application checks itself: started with `QUORVEL_SMOKE_TEST_DIR`, it goes through what people rely on, hidden and on
// a profile of its own, writes a report and pictures into that folder and ends with 0 or 1.
import { writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopCapabilities } from '../../shared/bridge';
import { errorMessage } from '../../shared/errorMessage';
import type { ShellWindow } from '../shell/shell';
import { isTrustedDocument } from '../urlPolicy';
import { CheckedPage, renderedSnapshot } from './checkedPage';
import { checkPackage } from './checkPackage';
import type { RenderedSnapshot } from './pageTools';
import { type NativeSmokeResult, runNativeSmoke } from './runNativeSmoke';
import { type RestartSmokeResult, runRestartSmoke } from './runRestartSmoke';
import { type RuntimeSmokeResult, runRuntimeSmoke } from './runRuntimeSmoke';
import { runSessionSmoke, type SessionSmokeResult } from './runSessionSmoke';
import { demand, type SelfCheck } from './selfCheck';

/** In the order in which they are found out; a failed run has what came before the failure. */
export interface SmokeReport {
  platform: string;
  arch: string;
  version: string;
  osLocale: string;
  packaged: boolean;
  isolatedProfile: true;
  restart?: RestartSmokeResult;
  initial?: RenderedSnapshot;
  capabilities?: DesktopCapabilities;
  renderer?: 'bundled';
  native?: NativeSmokeResult;
  runtimes?: RuntimeSmokeResult;
  ko?: RenderedSnapshot;
  en?: RenderedSnapshot;
  session?: SessionSmokeResult;
  success?: boolean;
  error?: string;
}

const isOn = (name: string) => process.env[name] === '1';

/** Returns when the report is written; the process is about to end then. */
export async function runPackagedSmoke(given: Omit<SelfCheck, 'page'> & { window: ShellWindow }): Promise<void> {
  const check: SelfCheck = { ...given, page: new CheckedPage(given.window) };
  const { shell, folder } = check;
  const restart = isOn('QUORVEL_SMOKE_RESTART');
  const report: SmokeReport = {
    platform: process.platform,
    arch: process.arch,
    version: shell.version,
    osLocale: shell.locale(),
    packaged: shell.packaged,
    isolatedProfile: true,
  };
  let finished = false;
  const finish = (failure?: string) => {
    if (finished) return;
    finished = true;
    report.success = failure === undefined;
    if (failure !== undefined) report.error = failure;
    try {
      writeFileSync(join(folder, restart ? 'restart-report.json' : 'report.json'), JSON.stringify(report, null, 2));
    } catch (error) {
      console.error('The report of the self-check could not be written:', errorMessage(error));
      report.success = false;
    }
    // In order, so that nothing of the run is left when the process has ended.
    shell.quit(report.success ? 0 : 1);
  };
  // A usual end counts as a success, but here something is left to be checked.
  const giveUp = () => finish('The self-check was stopped before its end, or lost its browser.');
  shell.onBeforeQuit(giveUp);
  // The parent process has gone, and the check ends with it.
  process.once('disconnect', giveUp);
  if (process.connected === false) giveUp();

  try {
    if (restart) report.restart = await runRestartSmoke(check);
    else await runChecks(check, report);
    finish();
  } catch (error) {
    finish(errorMessage(error));
  }
}

async function runChecks(check: SelfCheck, report: SmokeReport): Promise<void> {
  const { shell, page, folder, productUrl } = check;
  const { window } = page;
  const extended = isOn('QUORVEL_SMOKE_EXTENDED');
  const expected = (shell.packaged || isOn('QUORVEL_SMOKE_DEV')) && isTrustedDocument(window.url(), productUrl);
  demand(expected, 'Smoke check did not load the expected packaged renderer.');
  if (shell.packaged) await checkPackage(check);

  report.initial = await renderedSnapshot(page);
  const { bridge, font } = report.initial;
  const complete = bridge && font.toLowerCase().includes('pretendard');
  demand(complete, 'Packaged bridge script or shared font styles are missing.');
  await writeFile(join(folder, 'initial.png'), await page.capture());

  const reply = await page.ask('capabilities');
  const agreed = reply?.bridgeVersion === 1 && reply.capabilities?.includes('localProjects');
  demand(agreed, 'Desktop bridge handshake failed.');
  report.capabilities = reply;
  report.renderer = 'bundled';

  report.native = await runNativeSmoke(check);
  if (extended && !isOn('QUORVEL_SMOKE_WITHOUT_RUNTIMES')) report.runtimes = await runRuntimeSmoke(check);

  for (const language of ['ko', 'en'] as const) {
    await page.ask('keep', 'quorvel_app_prefs_v1', JSON.stringify({ language, languageSource: 'manual' }));
    await window.load(window.url());
    report[language] = await renderedSnapshot(page, language);
  }

  if (isOn('QUORVEL_SMOKE_LOCAL_SESSION')) report.session = await runSessionSmoke(check, { extended });
}
