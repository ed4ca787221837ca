import { DesktopProcessRunner } from './desktopProcessRunner';
import { DesktopScopedFileSystem } from './desktopScopedFileSystem';
import { desktopUnsavedWork } from './desktopUnsavedWork';
import type { ProcessRunner } from './processRunner';
import type { ScopedFileSystem } from './scopedFileSystem';
import type { UnsavedWork } from './unsavedWork';

export interface MachineAdapters {
  scopedFs: ScopedFileSystem;
  processRunner: ProcessRunner;
  unsavedWork: UnsavedWork;
}

/** The page's ways to the machine. */
export const createDesktopAdapters = (): MachineAdapters => ({
  scopedFs: new DesktopScopedFileSystem(),
  processRunner: new DesktopProcessRunner(),
  unsavedWork: desktopUnsavedWork,
});
