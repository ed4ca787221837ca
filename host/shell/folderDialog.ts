import { homedir } from 'node:os';
import { type Outcome, outcomeOf } from './run';

const APPLE_SCRIPT = `on run argv
  activate
  return POSIX path of (choose folder with prompt (item 1 of argv))
end run`;

/** The dialog of the file manager, with its places and a field for the path; Windows PowerShell knows only the old tree. */
const COM_DIALOG = `
using System;
using System.Runtime.InteropServices;

[ComImport, Guid("42f85136-db7e-439c-85f1-e4075d135fc8"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IFileDialog {
  [PreserveSig] int Show(IntPtr owner);
  void SetFileTypes();
  void SetFileTypeIndex();
  void GetFileTypeIndex();
  void Advise();
  void Unadvise();
  void SetOptions(uint options);
  void GetOptions(out uint options);
  void SetDefaultFolder();
  void SetFolder();
  void GetFolder();
  void GetCurrentSelection();
  void SetFileName();
  void GetFileName();
  void SetTitle([MarshalAs(UnmanagedType.LPWStr)] string title);
  void SetOkButtonLabel();
  void SetFileNameLabel();
  void GetResult(out IShellItem item);
}

[ComImport, Guid("43826d1e-e718-42ee-bc55-a1e261c37bfe"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IShellItem {
  void BindToHandler();
  void GetParent();
  void GetDisplayName(uint form, [MarshalAs(UnmanagedType.LPWStr)] out string name);
}

[ComImport, Guid("dc1c5a9c-e88a-4dde-a5a1-60f82a20aef7")]
class FileOpenDialog {}

public static class FolderDialog {
  const uint FoldersOnDisk = 0x60, Path = 0x80058000;
  const int Cancelled = unchecked((int)0x800704c7);

  public static string Pick(string title, IntPtr owner) {
    var dialog = (IFileDialog)new FileOpenDialog();
    uint options;
    dialog.GetOptions(out options);
    dialog.SetOptions(options | FoldersOnDisk);
    dialog.SetTitle(title);
    int result = dialog.Show(owner);
    if (result == Cancelled) return "";
    Marshal.ThrowExceptionForHR(result);
    IShellItem folder;
    dialog.GetResult(out folder);
    string path;
    folder.GetDisplayName(Path, out path);
    return path;
  }
}`;

const POWERSHELL = `$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
Add-Type -TypeDefinition @'${COM_DIALOG}
'@
$front = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
$owner = (Get-Process -Id $env:QUORVEL_DIALOG_OWNER -ErrorAction SilentlyContinue).MainWindowHandle
if (-not $owner) { $owner = $front.Handle }
[Console]::Write([FolderDialog]::Pick($env:QUORVEL_DIALOG_TITLE, $owner))`;

interface Question {
  title: string;
  /** The process whose window asks: the dialog stays in front of it. */
  owner: number;
  signal: AbortSignal;
}

interface Dialog {
  open(question: Question): Promise<Outcome>;
  /** Whether it ended without a folder because the user wanted none. */
  wasCancelled(outcome: Outcome): boolean;
}

const appleDialog: Dialog = {
  open: ({ title, signal }) => outcomeOf('osascript', ['-e', APPLE_SCRIPT, title], { signal }),
  wasCancelled: ({ complaint }) => complaint.includes('-128'),
};
const windowsDialog: Dialog = {
  open: ({ title, owner, signal }) =>
    outcomeOf(
      'powershell.exe',
      ['-NoProfile', '-STA', '-EncodedCommand', Buffer.from(POWERSHELL, 'utf16le').toString('base64')],
      { env: { QUORVEL_DIALOG_TITLE: title, QUORVEL_DIALOG_OWNER: String(owner) }, signal },
    ),
  wasCancelled: ({ code, output }) => code === 0 && output === '',
};
const gnomeDialog: Dialog = {
  open: async ({ title, signal }) => {
    const question = ['--file-selection', '--directory', `--title=${title}`, `--filename=${homedir()}/`];
    const window = await activeWindow();
    return outcomeOf('zenity', window ? [...question, '--modal', `--attach=${window}`] : question, { signal });
  },
  wasCancelled: ({ code }) => code === 1,
};
const kdeDialog: Dialog = {
  open: async ({ title, signal }) => {
    const window = await activeWindow();
    const question = ['--title', title, '--getexistingdirectory', homedir()];
    return outcomeOf('kdialog', window ? ['--attach', String(window), ...question] : question, { signal });
  },
  wasCancelled: ({ code }) => code === 1,
};

/** The application's window, in which people have just asked for the dialog. Not every desktop tells it. */
async function activeWindow(): Promise<number | null> {
  const told = await outcomeOf('xprop', ['-root', '_NET_ACTIVE_WINDOW']).catch(() => null);
  return Number(/# (0x[0-9a-f]+)/.exec(told?.output ?? '')?.[1] ?? 0) || null;
}

function dialogs(): Dialog[] {
  if (process.platform === 'darwin') return [appleDialog];
  if (process.platform === 'win32') return [windowsDialog];
  return /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '') ? [kdeDialog, gnomeDialog] : [gnomeDialog, kdeDialog];
}

let opened: AbortController | null = null;

/** The system's own folder dialog; null when the user cancels it, or asks for another one. */
export async function pickFolder({ title, owner }: { title: string; owner: number }): Promise<string | null> {
  // An earlier dialog, which may be hidden behind the window, is closed.
  opened?.abort();
  opened = new AbortController();
  const { signal } = opened;
  for (const dialog of dialogs()) {
    const outcome = await dialog.open({ title, owner, signal }).catch((error: NodeJS.ErrnoException) => {
      if (signal.aborted || error.code === 'ENOENT') return null;
      throw error;
    });
    if (signal.aborted) return null;
    if (!outcome) continue;
    if (dialog.wasCancelled(outcome)) return null;
    const path = outcome.output.replace(/\r?\n$/, '');
    if (outcome.code !== 0 || path === '') throw new Error(`The folder dialog failed. ${outcome.complaint}`.trim());
    return path.length > 1 ? path.replace(/\/$/, '') : path;
  }
  throw new Error('No folder dialog was found: install zenity or kdialog.');
}
