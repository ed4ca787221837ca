import type { EntitlementPlan, Entitlements } from '../../account/auth/member';
import type { CurationKind, PluginCategory, StyleFamily } from './pluginDefinition';

export interface LibraryEntry {
  id: string;
  name: string;
  category: PluginCategory;
  styleFamily: StyleFamily;
  compliance: 'SAFE_STANDARD' | 'SHARED_COMPATIBLE' | 'ADULT_FULL';
  tags: readonly string[];
  /** The lowest plan that may use the entry; every plan without it. */
  requiredPlan?: EntitlementPlan;
  /** Two-letter codes of the regions where it may not be used. */
  restrictedRegions?: readonly string[];
}

export type LibraryAccess = 'available' | 'restricted_region' | 'not_in_plan' | 'requires_verification';

export type AccessibleLibraryEntry = LibraryEntry & { access: LibraryAccess };

export interface LibraryFilter {
  accessibleOnly?: boolean;
  category?: string;
  /** Entries with any of them. */
  tags?: readonly string[];
  curationKind?: CurationKind;
}

/** The library's entries, each with what the signed-in user may do with it. */
export interface LibraryCatalogService {
  getViewerContext(): Promise<Entitlements>;
  resolveAll(): Promise<AccessibleLibraryEntry[]>;
  listEntries(filter?: LibraryFilter): Promise<AccessibleLibraryEntry[]>;
  /** Only what the user may use. */
  getAccessiblePool(filter?: LibraryFilter): Promise<AccessibleLibraryEntry[]>;
  search(query: string, filter?: LibraryFilter): Promise<AccessibleLibraryEntry[]>;
  getEntryById(id: string): Promise<AccessibleLibraryEntry | null>;
  listRaw(): LibraryEntry[];
}
