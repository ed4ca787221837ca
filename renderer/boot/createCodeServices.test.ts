// @vitest-environment node
import { expect, it } from 'vitest';
import { DesktopExplorerFileSystem } from '../code/services/desktopExplorerFileSystem';
import { DesktopTerminal } from '../code/services/desktopTerminal';
import { MemoryExplorerFileSystem } from '../code/services/memoryExplorerFileSystem';
import { SimulatedTerminal } from '../code/services/simulatedTerminal';
import { MockScopedFileSystem } from '../core/ports/mockScopedFileSystem';
import type { AppServices } from '../core/services';
import { createCodeServices } from './createCodeServices';

it.each([
  [true, 'C:/code', DesktopExplorerFileSystem, DesktopTerminal],
  [true, '~/dev/game', MemoryExplorerFileSystem, SimulatedTerminal],
  [false, '/code', MemoryExplorerFileSystem, SimulatedTerminal],
])('gives each folder one file system and one terminal (desktop: %s, %s)', (useDesktop, root, files, terminal) => {
  const projects = { getById: async () => null } as unknown as AppServices['projects'];
  const services = createCodeServices({ useDesktop, scopedFs: new MockScopedFileSystem(), projects });
  expect(services.fileSystemForRoot(root)).toBeInstanceOf(files);
  expect(services.terminalForRoot(root)).toBeInstanceOf(terminal);
  expect(services.fileSystemForRoot(root)).toBe(services.fileSystemForRoot(root));
  expect(services.fileSystemForRoot(`${root}/`)).not.toBe(services.fileSystemForRoot(root));
});
