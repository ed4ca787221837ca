/*
 * Draws a set number of cards, the first ones filled with library entries and the rest with
 * placeholders. LibraryCardGrid loads the entries for a curation kind and PlaceholderCardGrid
 * passes an empty list; both hand over to Cards, which pairs places with entries, judges
 * compatibility and filters.
 */
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import type { AccessibleLibraryEntry, LibraryAccess } from '../../../projects/model/libraryCatalog';
import type { CurationKind } from '../../../projects/model/pluginDefinition';
import { useTranslation } from '../../../text';
import { Badge, mapInOrder, Skeleton, SkeletonStatus } from '../../../ui';
import { PlaceholderPicture } from '../../kit/PlaceholderPicture';

interface CardGridProps {
  count: number;
  /** What a card without a name of its own is called. */
  label: string;
  /**
   * When false, incompatible cards are left out altogether, so fewer than count may show; when
   * true they appear dimmed.
   */
  showIncompatible: boolean;
}

/** Why an entry can't be used yet. */
const ACCESS_BADGES: Readonly<Partial<Record<LibraryAccess, string>>> = {
  requires_verification: 'production.accessVerifyAge',
  restricted_region: 'production.accessRegion',
  not_in_plan: 'production.accessUpgrade',
};

/** The library's entries, and placeholders for what it doesn't have yet. */
export function LibraryCardGrid({ curationKind, ...grid }: CardGridProps & { curationKind: CurationKind }) {
  const { t } = useTranslation();
  const { entries, loading } = useLibraryEntries(curationKind);
  // Both conditions are needed: if entries are already in hand, the cards are drawn even while
  // loading.
  if (loading && entries.length === 0) {
    return (
      <SkeletonStatus label={t('production.loadingLibrary')}>
        <div className="curation-cards">
          {mapInOrder(Array(4).fill(null), () => (
            <Skeleton className="aspect-square" />
          ))}
        </div>
      </SkeletonStatus>
    );
  }
  return <Cards {...grid} entries={entries} kind={curationKind} />;
}

export function PlaceholderCardGrid(grid: CardGridProps) {
  return <Cards {...grid} entries={[]} />;
}

interface CardsProps extends CardGridProps {
  entries: readonly AccessibleLibraryEntry[];
  kind?: CurationKind;
}

function Cards({ count, label, showIncompatible, entries, kind }: CardsProps) {
  const { t } = useTranslation();
  // Places run from 0 to count - 1. Entries beyond count are dropped, and places beyond the
  // entries hold undefined. With a count of 8 and 3 entries, places 0 to 2 show entries and 3 to 7
  // placeholders, of which 3 and 7 count as incompatible.
  const cards = Array.from({ length: count }, (_, place) => {
    const entry = entries[place];
    // Every fourth placeholder stands for what doesn't fit the character.
    return { place, entry, isCompatible: entry ? entry.access === 'available' : place % 4 !== 3 };
  });
  // Filtering comes after numbering, so a placeholder keeps its number and key when others are
  // hidden: place 4 is called "5" with or without place 3.
  return (
    <ul className="curation-cards">
      {cards
        .filter(({ isCompatible }) => isCompatible || showIncompatible)
        .map(({ place, entry, isCompatible }) => {
          // An available entry has no text in the table, so it gets no badge.
          const access = entry && ACCESS_BADGES[entry.access];
          // React leaves out an attribute that is undefined but writes data-dim="false" for false,
          // which a selector on the bare attribute would still match.
          return (
            <li key={place} className="production-card" data-dim={!isCompatible || undefined}>
              <span className="relative">
                <PlaceholderPicture kind={kind} />
                {!entry && !isCompatible && <em className="curation-tag">{t('production.incompatible')}</em>}
                {access && <Badge className="absolute right-1.5 bottom-1.5">{t(access)}</Badge>}
              </span>
              <span>{entry?.name ?? `${label} ${place + 1}`}</span>
            </li>
          );
        })}
    </ul>
  );
}

/**
 * One shared array, so entries keeps its identity from render to render while there is no data.
 */
const NONE: readonly AccessibleLibraryEntry[] = [];

/** What the library has for characters, props or scenes. Without an answer there is nothing, and placeholders show. */
function useLibraryEntries(curationKind: CurationKind) {
  const { libraryCatalog } = useServices();
  const { data, loading } = useLegacyAsyncData(
    () => libraryCatalog.listEntries({ category: 'three_d', curationKind }),
    [libraryCatalog, curationKind],
  );
  return { entries: data ?? NONE, loading };
}
