import type { AuthService } from '../../account/auth/authService';
import { type Entitlements, includesPlan } from '../../account/auth/member';
import type {
  AccessibleLibraryEntry,
  LibraryAccess,
  LibraryCatalogService,
  LibraryEntry,
  LibraryFilter,
} from '../model/libraryCatalog';
import { LIBRARY_ENTRIES } from './libraryEntries';

/** Asks for the user's plan each time: it may change at any moment. */
export class LibraryCatalog implements LibraryCatalogService {
  constructor(private readonly auth: Pick<AuthService, 'getEntitlements'>) {}

  getViewerContext(): Promise<Entitlements> {
    return this.auth.getEntitlements();
  }

  async resolveAll(): Promise<AccessibleLibraryEntry[]> {
    const viewer = await this.getViewerContext();
    return LIBRARY_ENTRIES.map((entry) => ({ ...entry, access: resolveLibraryAccess(entry, viewer) }));
  }

  async listEntries(filter: LibraryFilter = {}): Promise<AccessibleLibraryEntry[]> {
    return (await this.resolveAll()).filter((entry) => fitsFilter(entry, filter));
  }

  getAccessiblePool(filter?: LibraryFilter): Promise<AccessibleLibraryEntry[]> {
    return this.listEntries({ ...filter, accessibleOnly: true });
  }

  async search(query: string, filter?: LibraryFilter): Promise<AccessibleLibraryEntry[]> {
    const wanted = query.trim().toLowerCase();
    return (await this.listEntries(filter)).filter(({ name, tags }) =>
      [name, ...tags].some((text) => text.toLowerCase().includes(wanted)),
    );
  }

  async getEntryById(id: string): Promise<AccessibleLibraryEntry | null> {
    return (await this.resolveAll()).find((entry) => entry.id === id) ?? null;
  }

  listRaw(): LibraryEntry[] {
    return [...LIBRARY_ENTRIES];
  }
}

function resolveLibraryAccess(
  { restrictedRegions = [], requiredPlan = 'free', compliance }: LibraryEntry,
  { region, plan, ageVerified }: Entitlements,
): LibraryAccess {
  if (restrictedRegions.includes(region)) return 'restricted_region';
  if (!includesPlan(plan, requiredPlan)) return 'not_in_plan';
  return compliance === 'ADULT_FULL' && !ageVerified ? 'requires_verification' : 'available';
}

function fitsFilter(
  entry: AccessibleLibraryEntry,
  { accessibleOnly, category, tags = [], curationKind }: LibraryFilter,
): boolean {
  const hasAnyTag = (wanted: readonly string[]) => wanted.some((tag) => entry.tags.includes(tag));
  return (
    (!accessibleOnly || entry.access === 'available') &&
    (!category || entry.category === category) &&
    (tags.length === 0 || hasAnyTag(tags)) &&
    (!curationKind || hasAnyTag(curationKind === 'character' ? ['character', 'base'] : [curationKind]))
  );
}
