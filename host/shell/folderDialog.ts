import { outputOf } from './run';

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

const dialogs: Partial<Record<NodeJS.Platform, (title: string) => Promise<string | null>>> = {
  darwin: (title) => outputOf('osascript', ['-e', APPLE_SCRIPT, title]),
  win32: (title) =>
    outputOf('powershell.exe', ['-NoProfile', '-STA', '-Command', POWERSHELL], { QUORVEL_DIALOG_TITLE: title }),
};

/** The system's own folder dialog; null when the user cancels it. */
export async function pickFolder({ title }: { title: string }): Promise<string | null> {
  const answer = await (dialogs[process.platform] ?? pickFolderOnLinux)(title);
  const path = answer?.replace(/\r?\n$/, '') ?? '';
  return path.length > 1 ? path.replace(/\/$/, '') : path || null;
}

async function pickFolderOnLinux(title: string): Promise<string | null> {
  const desktopIsKde = /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '');
  const zenity = () => outputOf('zenity', ['--file-selection', '--directory', `--title=${title}`]);
  const kdialog = () => outputOf('kdialog', ['--title', title, '--getexistingdirectory', process.env.HOME ?? '/']);
  const [first, second] = desktopIsKde ? [kdialog, zenity] : [zenity, kdialog];
  try {
    return await first().catch(unlessMissing(second));
  } catch (error) {
    if (isMissing(error)) throw new Error('No folder dialog was found: install zenity or kdialog.');
    throw error;
  }
}

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

const unlessMissing = (otherwise: () => Promise<string | null>) => (error: unknown) => {
  if (!isMissing(error)) throw error;
  return otherwise();
};
