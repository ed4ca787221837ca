import type { MachineAdapters } from '../core/ports/desktopAdapters';
import { memoryUnsavedWork } from './memoryUnsavedWork';
import { MockProcessRunner } from './mockProcessRunner';
import { MockScopedFileSystem } from './mockScopedFileSystem';

export const createMemoryAdapters = (): MachineAdapters => ({
  scopedFs: new MockScopedFileSystem(),
  processRunner: new MockProcessRunner(),
  unsavedWork: memoryUnsavedWork(),
});
