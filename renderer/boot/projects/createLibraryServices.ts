import type { AppServices } from '../../core/services';
import { LibraryCatalog } from '../../projects/vault/libraryCatalog';
import { LocalVault } from '../../projects/vault/localVault';
import type { MemoryLocalAssetRepository } from '../../projects/vault/memoryLocalAssetRepository';
import { SimulatedVaultDownloader } from '../../projects/vault/simulatedVaultDownloader';

interface Parts extends Pick<AppServices, 'auth' | 'queue'> {
  localAssets: MemoryLocalAssetRepository;
}

/** The library of ready-made assets, and what of it projects have at hand. */
export function createLibraryServices({
  auth,
  queue,
  localAssets,
}: Parts): Pick<AppServices, 'libraryCatalog' | 'localVault'> {
  return {
    libraryCatalog: new LibraryCatalog(auth),
    localVault: new LocalVault(localAssets, new SimulatedVaultDownloader(), queue),
  };
}
