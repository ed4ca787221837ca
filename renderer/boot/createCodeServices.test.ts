// @vitest-environment node
import { expect, it } from 'vitest';
import { DesktopExplorerFileSystem } from '../code/services/desktopExplorerFileSystem';
import { DesktopTerminal } from '../code/services/desktopTerminal';
import type { AppServices } from '../core/services';
import * as withoutHost from '../withoutHost';
import { MockScopedFileSystem } from '../withoutHost/mockScopedFileSystem';
import { createCodeServices } from './createCodeServices';

it.each([
  ['the desktop application', null, DesktopExplorerFileSystem, DesktopTerminal],
  ['a plain browser', withoutHost, withoutHost.MemoryExplorerFileSystem, withoutHost.SimulatedTerminal],
])('gives each folder one file system and one terminal in %s', (_, withoutHost, files, terminal) => {
  const projects = { getById: async () => null } as unknown as AppServices['projects'];
  const services = createCodeServices({ withoutHost, scopedFs: new MockScopedFileSystem(), projects });
  expect(services.fileSystemForRoot('/code')).toBeInstanceOf(files);
  expect(services.terminalForRoot('/code')).toBeInstanceOf(terminal);
  expect(services.fileSystemForRoot('/code')).toBe(services.fileSystemForRoot('/code'));
  expect(services.fileSystemForRoot('/code')).not.toBe(services.fileSystemForRoot('/code/'));
});
