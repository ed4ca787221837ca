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
[Console]::Write([FolderDialog]::Pick($env:QUORVEL_DIALOG_TITLE, $front.Handle))`;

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
    outcomeOf(
      'powershell.exe',
      ['-NoProfile', '-STA', '-EncodedCommand', Buffer.from(POWERSHELL, 'utf16le').toString('base64')],
      { QUORVEL_DIALOG_TITLE: title },
    ),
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
