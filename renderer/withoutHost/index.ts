// What stands in for the host, the service and the disk where the page runs in a plain browser, for a look at its screens.
// The desktop application never loads it.
export { createMemoryAdapters } from './createMemoryAdapters';
export { createMemoryRecords } from './createMemoryRecords';
export { MemoryChatSessionStore } from './memoryChatSessionStore';
export { MemoryCodeWorkspaceState } from './memoryCodeWorkspaceState';
export { MemoryExplorerFileSystem } from './memoryExplorerFileSystem';
export { MemoryMediaHistory } from './memoryMediaHistory';
export { MockAuthService } from './mockAuthService';
export { MockCreditService } from './mockCreditService';
export { MockMediaGenerationService } from './mockMediaGenerationService';
export { MockThreeDGenerationService } from './mockThreeDGenerationService';
export { SimulatedTerminal } from './simulatedTerminal';
