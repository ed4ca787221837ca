// What the browsing tabs have around their cards.
import { ListFilter, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from '../../../text';
import { IconButton, ScrollStrip, TextInput } from '../../../ui';
import { SwitchRow } from '../../kit/pieces';

export function AssetSearchField() {
  const { t } = useTranslation();
  return (
    <TextInput
      size="sm"
      readOnly
      placeholder={t('production.searchAssets')}
      aria-label={t('production.searchAssetsAria')}
    />
  );
}

/**
 * The switch keeps no state of its own: the owner passes on and gets the wanted value through
 * onToggle.
 */
interface ShowIncompatibleToggleProps {
  on: boolean;
  onToggle(on: boolean): void;
}

export function ShowIncompatibleToggle({ on, onToggle }: ShowIncompatibleToggleProps) {
  const { t } = useTranslation();
  return <SwitchRow label={t('production.showIncompatible')} checked={on} onChange={onToggle} />;
}

interface LibraryTabStripProps {
  /**
   * Labels are shown as they are, so the caller must translate them first, as LibraryTab does.
   */
  items: readonly { id: string; label: string }[];
  activeId?: string;
  onSelect(id: string): void;
  /** Categories, or what is within one. */
  tabClass: 'major' | 'minor';
}

/**
 * A controlled strip: a click only reports the id, and the pressed button changes once the caller
 * passes a new activeId. The same id goes to ScrollStrip as its active key.
 */
export function LibraryTabStrip({ items, activeId = '', onSelect, tabClass }: LibraryTabStripProps) {
  const { t } = useTranslation();
  return (
    <ScrollStrip
      className={`curation-strip curation-strip--${tabClass}`}
      activeKey={activeId}
      previousLabel={t('production.scrollTabsLeft')}
      nextLabel={t('production.scrollTabsRight')}
      step={120}
    >
      {items.map(({ id, label }) => (
        <button key={id} type="button" aria-pressed={id === activeId} onClick={() => onSelect(id)}>
          {label}
        </button>
      ))}
    </ScrollStrip>
  );
}

/**
 * Both fields hold text keys, not finished texts. FilterOptions translates them and also uses them
 * as React keys, so titles must differ between the groups shown together and options within a
 * group.
 */
interface FilterGroup {
  title: string;
  options: readonly string[];
}

/** Keys of texts. */
export const FILTER_GROUPS = {
  source: {
    title: 'production.filterSource',
    options: ['production.filterOwned', 'production.filterNew', 'production.filterFavorites'],
  },
  tags: {
    title: 'production.filterTags',
    options: ['production.filterStylized', 'production.filterRealistic', 'production.filterModular'],
  },
  quality: { title: 'production.filterQuality', options: ['production.filterDraft', 'production.filterProduction'] },
} as const satisfies Record<string, FilterGroup>;

interface LibraryFilterPopoverProps {
  placeholder: string;
  filterGroups: readonly FilterGroup[];
}

/**
 * Owns whether the options are open. The button toggles that state, while the panel closes itself
 * through close, which also moves the focus.
 */
export function LibraryFilterPopover({ placeholder, filterGroups }: LibraryFilterPopoverProps) {
  const { t } = useTranslation();
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // Closing unmounts the panel along with whatever had the focus inside it. Giving the focus back
  // to the filter button keeps keyboard users in place instead of dropping them at the start of
  // the page.
  const close = () => {
    setOpen(false);
    button.current?.focus();
  };
  // aria-expanded is written as true or false, whereas data-open is either there or absent,
  // because undefined makes React leave it out. The panel is mounted only while open.
  return (
    <div className="relative flex gap-2">
      <TextInput size="sm" readOnly placeholder={placeholder} aria-label={placeholder} />
      <IconButton
        ref={button}
        label={t('production.filterOptionsAria')}
        icon={<ListFilter aria-hidden />}
        className="border border-line bg-surface-muted"
        aria-expanded={open}
        data-open={open || undefined}
        onClick={() => setOpen(!open)}
      />
      {open && <FilterOptions groups={filterGroups} onClose={close} />}
    </div>
  );
}

/**
 * Escape and the close button both end in onClose, so the focus returns to the filter button
 * either way.
 */
function FilterOptions({ groups, onClose }: { groups: readonly FilterGroup[]; onClose(): void }) {
  const { t } = useTranslation();
  const title = t('production.filterOptionsAria');
  // Key presses bubble up from the checkboxes and the close button, so one handler on the panel
  // serves them all.
  return (
    <div
      role="dialog"
      aria-label={title}
      className="curation-filter"
      onKeyDown={({ key }) => {
        if (key === 'Escape') onClose();
      }}
    >
      <header className="production-between font-semibold">
        {title}
        <IconButton size="sm" label={t('production.closeFiltersAria')} icon={<X aria-hidden />} onClick={onClose} />
      </header>
      {groups.map((group) => (
        <fieldset key={group.title} className="grid gap-1.5">
          <legend className="mb-1.5 text-caption font-semibold tracking-wide text-subtle uppercase">
            {t(group.title)}
          </legend>
          {group.options.map((option) => (
            <label key={option} className="flex items-center gap-2">
              <input type="checkbox" />
              {t(option)}
            </label>
          ))}
        </fieldset>
      ))}
    </div>
  );
}
