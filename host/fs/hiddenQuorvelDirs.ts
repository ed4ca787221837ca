import { execFile } from 'node:child_process';
import { statSync } from 'node:fs';
import { sep } from 'node:path';

const setHiddenAttribute = (folder: string): void => {
  // A folder that stays visible is harmless, so nobody waits for the outcome.
  execFile('attrib', ['+h', folder], { windowsHide: true }, () => {});
};

/** Unknown for a folder that is gone, or that Windows is still busy deleting. */
function creationTime(folder: string): number | undefined {
  try {
    return statSync(folder).birthtimeMs;
  } catch {
    return undefined;
  }
}

/** Hides each project's `.quorvel` folder on Windows, where a leading dot hides nothing. */
export class HiddenQuorvelDirs {
  private readonly platform: NodeJS.Platform;
  private readonly hide: (folder: string) => void;
  /** Folder to its creation time: a folder that was deleted and made again has to be hidden again. */
  private readonly hidden = new Map<string, number>();

  constructor(platform: NodeJS.Platform = process.platform, hide = setHiddenAttribute) {
    this.platform = platform;
    this.hide = hide;
  }

  hideAround(target: string): void {
    if (this.platform !== 'win32') return;
    const segments = target.split(/[\\/]/);
    const depth = segments.indexOf('.quorvel');
    if (depth < 0) return;
    const folder = segments.slice(0, depth + 1).join(sep);
    const createdAt = creationTime(folder);
    if (createdAt === undefined || this.hidden.get(folder) === createdAt) return;
    this.hidden.set(folder, createdAt);
    this.hide(folder);
  }
}
