/*
 * Puts together the library catalogue and the local vault. The vault's asset records lie in the
 * shared `mockDatabase` and so last as long as the page, its downloads are simulated, and its jobs
 * go to the given queue.
 */
import type { AppServices } from '../../core/services';
import { LibraryCatalog } from './libraryCatalog';
import { LocalVault } from './localVault';
import { mockDatabase } from './mockDatabase';
import { MemoryLocalAssetRepository } from './mockRepositories';
import { SimulatedVaultDownloader } from './simulatedVaultDownloader';

export function createLibraryServices({
  auth,
  queue,
}: Pick<AppServices, 'auth' | 'queue'>): Pick<AppServices, 'libraryCatalog' | 'localVault'> {
  const assets = new MemoryLocalAssetRepository(mockDatabase);
  return {
    libraryCatalog: new LibraryCatalog(auth),
    localVault: new LocalVault(assets, new SimulatedVaultDownloader(), queue),
  };
}
