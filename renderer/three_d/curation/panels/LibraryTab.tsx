/*
 * Lets the user browse the library by category and by subcategory. The chosen ids live in state
 * and are looked up in the tab's configuration on each render; the result sets the two strips, the
 * search placeholder and the number and label of the cards. The compatibility switch keeps its
 * state here too, because the card grid needs it.
 */
import { useState } from 'react';
import { useTranslation, useUiText } from '../../../text';
import { useConfigLabel } from '../../kit/configLabels';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { ChipRow } from '../../kit/pieces';
import type { ProductionTabSpec } from '../model/productionConfigs';
import { LibraryCardGrid } from './LibraryCardGrid';
import { FILTER_GROUPS, LibraryFilterPopover, LibraryTabStrip, ShowIncompatibleToggle } from './libraryPieces';

export function LibraryTab({ tab: { library = [] } }: { tab: ProductionTabSpec<'library'> }) {
  const { t } = useTranslation();
  const text = useUiText();
  const translate = useConfigLabel();
  const [showIncompatible, setShowIncompatible] = useState(false);
  // Just ids are stored. An id that is not found, as at the start, falls back to the first item of
  // its list.
  const [chosen, setChosen] = useState<{ category?: string; sub?: string }>({});
  const category = library.find(({ id }) => id === chosen.category) ?? library[0];
  const subs = category?.subs ?? [];
  const sub = subs.find(({ id }) => id === chosen.sub) ?? subs[0];
  // Makes copies with translated labels for the strips. The configured items stay untouched, since
  // their labels are translated separately for the placeholder and the cards below.
  const named = <Item extends { label: string }>(items: readonly Item[]) =>
    items.map((item) => ({ ...item, label: translate(item.label) }));
  const searched = sub ?? category;

  // Choosing a category drops the old sub, so its first one becomes active. A single sub gets no
  // strip but still sets the cards. The keys remount the minor strip for a new category, and the
  // filter popover for any new category or sub, which closes it.
  return (
    <LeftPanelBody>
      <Field label={t('production.compatibility')}>
        <ChipRow allSelected chips={['ANI', 'ANI Modern', text('Safe')]} />
        <p className="production-hint">{t('production.compatibilityHint')}</p>
        <ShowIncompatibleToggle on={showIncompatible} onToggle={setShowIncompatible} />
      </Field>
      <div className="grid gap-1.5">
        <LibraryTabStrip
          tabClass="major"
          items={named(library)}
          activeId={category?.id}
          onSelect={(id) => setChosen({ category: id })}
        />
        {subs.length > 1 && (
          <LibraryTabStrip
            key={category?.id}
            tabClass="minor"
            items={named(subs)}
            activeId={sub?.id}
            onSelect={(id) => setChosen({ category: category?.id, sub: id })}
          />
        )}
      </div>
      <LibraryFilterPopover
        key={`${category?.id} ${sub?.id}`}
        placeholder={t('production.searchNamed', { name: searched ? translate(searched.label) : 'assets' })}
        filterGroups={[FILTER_GROUPS.source, FILTER_GROUPS.tags, FILTER_GROUPS.quality]}
      />
      <LibraryCardGrid
        count={sub?.cards ?? 8}
        label={translate(sub?.cardLabel ?? category?.label ?? 'Asset')}
        showIncompatible={showIncompatible}
        curationKind="character"
      />
    </LeftPanelBody>
  );
}
