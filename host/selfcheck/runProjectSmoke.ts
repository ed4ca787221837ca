/*
 * Drives the real screens through one project: it is created in the dialog, found on disk and in
 * the list, edited without a network, opened in the sprite editor and at last joined by a planted
 * job queue. The steps share the project folder and the page, so their order counts: later ones
 * start on what earlier ones left behind. The result carries the project's id and address beside
 * the marks of what has passed.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { shortcut, waitForRenderer, whileOffline } from './checkedPage';
import {
  CODE_FILE,
  COMPLETED_JOB,
  INTERRUPTED_JOB,
  isInterruptedJobFailed,
  listsBothJobs,
  listsProject,
  PROJECT_NAME,
  projectsFolder,
  queueFile,
  SAVED_TEXT,
} from './projectFiles';
import { runSpriteSmoke, type SpriteSmokeResult } from './runSpriteSmoke';
import { demand, type SelfCheck } from './selfCheck';

export interface ProjectSmokeResult {
  creationAndServerBinding: true;
  diskMetadata: true;
  reloadFromDisk: true;
  sourceEditorEditingAndOfflineSave: true;
  offlineNavigationBlocked: true;
  spriteEditorMounted: true;
  sprite: SpriteSmokeResult;
  persistedQueueRestored: true;
  interruptedQueueRecovered: true;
  projectId: string;
  /** The address of its code workbench. */
  projectUrl: string;
}

const DIALOG = '[role=dialog]';
const EDITOR = '.monaco-editor';
const EDITOR_FIELD = `${EDITOR} [role=textbox]`;

/** A project's whole life on the real screens: made, found again, edited offline, painted in, its jobs recovered. */
export async function runProjectSmoke(check: SelfCheck): Promise<ProjectSmokeResult> {
  const { page, folder } = check;
  const projectFolder = join(projectsFolder(check), PROJECT_NAME);
  await createProject(check);
  const record = JSON.parse(await readFile(join(projectFolder, '.quorvel', 'project.json'), 'utf8')) as {
    id: string;
    name: string;
    remoteProjectId?: number;
  };
  const bound = record.name === PROJECT_NAME && record.remoteProjectId;
  demand(bound, 'Created project metadata or server binding missing.');

  const codeFile = join(projectFolder, 'code-editor', CODE_FILE);
  await mkdir(join(projectFolder, 'code-editor'), { recursive: true });
  // Written past the application, so that the workspace has to find the file on the disk.
  await writeFile(codeFile, 'initial-local-file');
  // Called only after `projectAddress` has its value below. For a project at `/projects/prj_1` and
  // `code-editor` the address ends in `/projects/prj_1?category=code-editor`; a query that was
  // there is replaced.
  const address = (category: string) => {
    const url = new URL(projectAddress);
    url.search = `?category=${category}`;
    return url.href;
  };
  // Read while the new project is still open, since the next line leaves it.
  const projectAddress = page.window.url();
  await page.visit('/projects');
  await waitForRenderer(page, () => listsProject(check), 'Saved project did not reopen in list');

  const projectUrl = address('code-editor');
  await page.window.load(projectUrl);
  await editOffline(check, codeFile);
  await writeFile(join(folder, 'code-workspace.png'), await page.capture());

  await page.window.load(address('sprite-editor'));
  const hasSpriteEditor = () => page.ask('has', '.editor .editor__middle');
  await waitForRenderer(page, hasSpriteEditor, 'Sprite editor did not mount');
  const sprite = await runSpriteSmoke(check, projectFolder);
  await writeFile(join(folder, 'sprite-workspace.png'), await page.capture());
  // The sprite is a draft, which the editor doesn't let go without a question.
  page.window.allowNextUnload();

  // Planted before the queue's screen is opened, and with the id of the project made above.
  await plantQueue(check, record.id);
  await page.visit('/queue');
  await waitForRenderer(page, () => listsBothJobs(check), 'Persisted queue did not reappear');
  // The screen has shown that both jobs came back; the new status is read from the file, where the
  // job planted as `running` has to be `failed`.
  demand(await isInterruptedJobFailed(check), "Previous session's running job was not marked interrupted.");
  return {
    creationAndServerBinding: true,
    diskMetadata: true,
    reloadFromDisk: true,
    sourceEditorEditingAndOfflineSave: true,
    offlineNavigationBlocked: true,
    spriteEditorMounted: true,
    sprite,
    persistedQueueRestored: true,
    interruptedQueueRecovered: true,
    projectId: record.id,
    projectUrl,
  };
}

async function createProject(check: SelfCheck): Promise<void> {
  const { page, shell } = check;
  const games = projectsFolder(check);
  await mkdir(games, { recursive: true });
  const { pickFolder } = shell;
  // The system's folder dialog would wait for a person, so the answer is given here; `finally`
  // puts the real one back, even when the creation fails.
  shell.pickFolder = async () => games;
  try {
    await page.ask('click', '.quorvel-project-list button', 'New Project');
    const nameField = `${DIALOG} input[required]`;
    await waitForRenderer(page, () => page.ask('has', nameField), 'Creation dialog missing');
    await page.ask('fill', nameField, PROJECT_NAME);
    await page.ask('click', `${DIALOG} button`, 'Browse…');
    // No field, or an empty one, gives a falsy value, so the wait goes on until the chosen folder
    // has arrived.
    await waitForRenderer(page, async () => (await page.ask('valuesOf', '#np-loc'))[0], 'Directory selection missing');
    await page.ask('click', `${DIALOG} button`, 'Create Project');
    // Both are asked for, as the address may change while the dialog is still there.
    const isOpen = async () =>
      new URL(page.window.url()).pathname.startsWith('/projects/prj_') && !(await page.ask('has', DIALOG));
    await waitForRenderer(page, isOpen, 'Project creation failed');
  } finally {
    shell.pickFolder = pickFolder;
  }
}

/** Without a network the open file takes changes, keeps them when somebody wants to leave, and reaches the disk. */
async function editOffline({ page, shell }: SelfCheck, codeFile: string): Promise<void> {
  const { window } = page;
  await waitForRenderer(page, () => page.ask('has', 'button', CODE_FILE), 'Code workspace did not load local files');
  await page.ask('click', 'button', CODE_FILE);
  await waitForRenderer(page, () => page.ask('has', EDITOR_FIELD), 'Editor did not mount');
  // Makes the page behave as focused although its window may be hidden; otherwise the editor might
  // not take the keys.
  await window.devtools('Emulation.setFocusEmulationEnabled', { enabled: true });
  await whileOffline(page, shell.session, async () => {
    await page.ask('focus', EDITOR_FIELD);
    // Selects what is there, so that the inserted text replaces `initial-local-file`; the save is
    // compared with the whole file and would fail with a remainder.
    await shortcut(page, 'a', 65);
    await window.devtools('Input.insertText', { text: SAVED_TEXT });
    const isUnsaved = async () => (await page.ask('read', 'body')).includes('Unsaved');
    await waitForRenderer(page, isUnsaved, 'Offline editor input was not retained');

    const address = window.url();
    const complaint = 'Offline navigation discarded the open editor.';
    // Leaving has to raise a question. The address must stay the same while it stands, and the
    // text must outlive Cancel, as the save below shows.
    await page.ask('click', 'nav button', PROJECT_NAME);
    await waitForRenderer(page, () => page.ask('has', `${DIALOG} button`, 'Cancel'), complaint);
    demand(window.url() === address, complaint);
    await page.ask('click', `${DIALOG} button`, 'Cancel');
    await waitForRenderer(page, async () => !(await page.ask('has', DIALOG)), complaint);

    // Gives the closed dialog two frames to settle before the focus goes back to the editor.
    await page.ask('painted');
    await page.ask('focus', EDITOR_FIELD);
    demand(await page.ask('hasFocus', EDITOR), 'Editor did not receive focus before save.');
    await shortcut(page, 's', 83);
    // Asked through the host and compared in full; it is polled, since the file need not be
    // written yet when the shortcut returns.
    const isSaved = async () =>
      (await page.invoke('quorvel:fs', 'readTextFile', { path: codeFile })).contents === SAVED_TEXT;
    await waitForRenderer(page, isSaved, 'Offline editor save did not reach disk');
  });
}

/** Writes the queue that a process leaves behind when it is killed while a job runs. */
async function plantQueue(check: SelfCheck, projectId: string): Promise<void> {
  const now = new Date().toISOString();
  const job = (id: string, status: string, progress: number) => ({
    schemaVersion: 1,
    id,
    projectId,
    // The queue's screen calls a job by its prompt.
    job: { kind: 'generation', prompt: id },
    status,
    progress,
    label: id,
    audit: { createdAt: now, updatedAt: now },
  });
  // The finished job has to reappear; the running one, at 40, has no process left that could end
  // it.
  const jobs = [job(COMPLETED_JOB, 'succeeded', 100), job(INTERRUPTED_JOB, 'running', 40)];
  await writeFile(queueFile(check), JSON.stringify({ schemaVersion: 1, jobs }));
}
