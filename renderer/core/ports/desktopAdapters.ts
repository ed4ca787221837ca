import { DesktopProcessRunner } from './desktopProcessRunner';
import { DesktopScopedFileSystem } from './desktopScopedFileSystem';
import { desktopUnsavedWork } from './desktopUnsavedWork';
import { MockProcessRunner } from './mockProcessRunner';
import { MockScopedFileSystem } from './mockScopedFileSystem';
import type { ProcessRunner } from './processRunner';
import type { ScopedFileSystem } from './scopedFileSystem';
import { memoryUnsavedWork, type UnsavedWork } from './unsavedWork';

interface DesktopAdapters {
  scopedFs: ScopedFileSystem;
  processRunner: ProcessRunner;
  unsavedWork: UnsavedWork;
}

/** The page's ways to the machine, or their doubles in memory. */
export function createDesktopAdapters({ useDesktop }: { useDesktop: boolean }): DesktopAdapters {
  return useDesktop
    ? {
        scopedFs: new DesktopScopedFileSystem(),
        processRunner: new DesktopProcessRunner(),
        unsavedWork: desktopUnsavedWork,
      }
    : {
        scopedFs: new MockScopedFileSystem(),
        processRunner: new MockProcessRunner(),
        unsavedWork: memoryUnsavedWork(),
      };
}
