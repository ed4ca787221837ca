import { homedir } from 'node:os';
import { type Outcome, outcomeOf } from './run';

const APPLE_SCRIPT = `on run argv
  activate
  return POSIX path of (choose folder with prompt (item 1 of argv))
end run`;

const POWERSHELL = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$dialog = New-Object System.Windows.Forms.FolderBrowserDialog
$dialog.Description = $env:QUORVEL_DIALOG_TITLE
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Write($dialog.SelectedPath) }`;

interface Dialog {
  open(title: string): Promise<Outcome>;
  /** Whether it ended without a folder because the user wanted none. */
  wasCancelled(outcome: Outcome): boolean;
}

const appleDialog: Dialog = {
  open: (title) => outcomeOf('osascript', ['-e', APPLE_SCRIPT, title]),
  wasCancelled: ({ complaint }) => complaint.includes('-128'),
};
const windowsDialog: Dialog = {
  open: (title) =>
    outcomeOf('powershell.exe', ['-NoProfile', '-STA', '-Command', POWERSHELL], { QUORVEL_DIALOG_TITLE: title }),
  wasCancelled: ({ code, output }) => code === 0 && output === '',
};
const gnomeDialog: Dialog = {
  open: (title) =>
    outcomeOf('zenity', ['--file-selection', '--directory', `--title=${title}`, `--filename=${homedir()}/`]),
  wasCancelled: ({ code }) => code === 1,
};
const kdeDialog: Dialog = {
  open: (title) => outcomeOf('kdialog', ['--title', title, '--getexistingdirectory', homedir()]),
  wasCancelled: ({ code }) => code === 1,
};

function dialogs(): Dialog[] {
  if (process.platform === 'darwin') return [appleDialog];
  if (process.platform === 'win32') return [windowsDialog];
  return /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '') ? [kdeDialog, gnomeDialog] : [gnomeDialog, kdeDialog];
}

/** The system's own folder dialog; null when the user cancels it. */
export async function pickFolder({ title }: { title: string }): Promise<string | null> {
  for (const dialog of dialogs()) {
    const outcome = await dialog.open(title).catch(unlessMissing);
    if (!outcome) continue;
    if (dialog.wasCancelled(outcome)) return null;
    const path = outcome.output.replace(/\r?\n$/, '');
    if (outcome.code !== 0 || path === '') throw new Error(`The folder dialog failed. ${outcome.complaint}`.trim());
    return path.length > 1 ? path.replace(/\/$/, '') : path;
  }
  throw new Error('No folder dialog was found: install zenity or kdialog.');
}

function unlessMissing(error: NodeJS.ErrnoException): null {
  if (error.code !== 'ENOENT') throw error;
  return null;
}
