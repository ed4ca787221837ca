import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import type { AccessibleLibraryEntry } from '../../../projects/model/libraryCatalog';
import type { CurationKind } from '../../../projects/model/pluginDefinition';

const NONE: readonly AccessibleLibraryEntry[] = [];

/** What the library has for characters, props or scenes. Without an answer there is nothing, and placeholders show. */
export function useLibraryEntries(curationKind: CurationKind) {
  const { libraryCatalog } = useServices();
  const { data, loading } = useLegacyAsyncData(
    () => libraryCatalog.listEntries({ category: 'three_d', curationKind }),
    [libraryCatalog, curationKind],
  );
  return { entries: data ?? NONE, loading };
}
