import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { waitForRenderer } from './checkedPage';
import { demandLoopback, readFixture, signIn } from './fixture';
import {
  CODE_FILE,
  isInterruptedJobFailed,
  listsBothJobs,
  listsProject,
  PROJECT_NAME,
  projectsFolder,
  SAVED_TEXT,
} from './projectFiles';
import type { SmokeReport } from './runPackagedSmoke';
import { demand, type SelfCheck } from './selfCheck';

export interface RestartSmokeResult {
  newProcess: true;
  projectRestored: true;
  savedFilePreserved: true;
  queueRestored: true;
  interruptedJobRecovered: true;
}

/** A second process on the first one's folder finds what that one has left. */
export async function runRestartSmoke(check: SelfCheck): Promise<RestartSmokeResult> {
  const { page, folder } = check;
  const first = await readReport(join(folder, 'report.json'));
  const project = first?.success ? first.session?.project : undefined;
  demand(project?.projectId, 'Successful first-process project report required.');
  demandLoopback(check, 'Restart smoke requires loopback fixture.');
  const { accounts } = await readFixture(page, 'Expected fixture');
  demand(accounts[0] && (await signIn(page, accounts[0])), 'Fixture login failed');

  await page.visit('/projects');
  await waitForRenderer(page, () => listsProject(check), 'Project not restored after process restart');
  await page.window.load(project.projectUrl);
  const showsFile = () => page.ask('has', 'button', CODE_FILE);
  await waitForRenderer(page, showsFile, 'Code file not restored after process restart');
  const saved = await readFile(join(projectsFolder(check), PROJECT_NAME, 'code-editor', CODE_FILE), 'utf8');
  demand(saved === SAVED_TEXT, 'Saved editor contents lost');

  await page.visit('/queue');
  await waitForRenderer(page, () => listsBothJobs(check), 'Queue not restored after process restart');
  demand(await isInterruptedJobFailed(check), 'Interrupted queue not recovered');
  return {
    newProcess: true,
    projectRestored: true,
    savedFilePreserved: true,
    queueRestored: true,
    interruptedJobRecovered: true,
  };
}

const readReport = async (file: string): Promise<SmokeReport | null> =>
  JSON.parse(await readFile(file, 'utf8').catch(() => 'null')) as SmokeReport | null;
