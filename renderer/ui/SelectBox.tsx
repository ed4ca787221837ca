/*
 * Shows a button with the selected label and lets people choose another option, from a Popover or
 * from a Modal used as a sheet. Opening fixes the form by the window's width and sets the active
 * option; keys and focus then move that option, and both forms end in the same choosing step,
 * which reports the value and closes. The options are normalized on each render, and the list of
 * enabled indices made from them is what movement counts in. In the floating form the focus stays
 * on the button; in the sheet the options take it.
 */
import { Check, ChevronDown, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from '../text';
import { classNames } from './classNames';
import { CONTROL_SURFACE } from './looks';
import { Modal } from './Modal';
import { Popover } from './Popover';
import { placeList } from './popoverPlacement';

type SelectValue = string | number;

export interface SelectOption<V extends SelectValue = SelectValue> {
  value: V;
  label: string;
  disabled?: boolean;
}

interface SelectBoxProps<V extends SelectValue> {
  /**
   * Both kinds may be mixed. Values have to be unique, as they serve as React keys and decide
   * which option is selected.
   */
  options: readonly (SelectOption<V> | V)[];
  onChange?: (value: V) => void;
  /**
   * While this is undefined, the control keeps the value itself, starting from `defaultValue`.
   * Otherwise a choice shows only once the caller passes the new value.
   */
  value?: V;
  defaultValue?: V;
  placeholder?: string;
  ariaLabel?: string;
  id?: string;
  onBlur?: () => void;
  error?: boolean;
  disabled?: boolean;
  readonly?: boolean;
  /** The list always opens upward. */
  reverse?: boolean;
  /** The edge of the button that the list keeps to. */
  align?: 'left' | 'right';
  /** As wide as the longest option instead of the full width. */
  fitContent?: boolean;
  className?: string;
  /** Labels options that are plain values. */
  getOptionLabel?: (value: V) => string;
  closeLabel?: string;
  /** Applied to every text that is shown. */
  translateLabel?: (text: string) => string;
}

/**
 * Read anew at each call, so the answer may change while the list is open.
 */
const isNarrow = () => window.innerWidth <= 767;
const MOVES = ['ArrowDown', 'ArrowUp', 'Home', 'End'];

/** Picks one of a few options: from a floating list, or from a sheet at the bottom of a narrow window. */
export function SelectBox<V extends SelectValue>({
  options,
  onChange,
  value,
  defaultValue,
  placeholder,
  ariaLabel,
  id,
  onBlur,
  error,
  disabled = false,
  readonly = false,
  reverse = false,
  align = 'left',
  fitContent = false,
  className,
  getOptionLabel,
  closeLabel,
  translateLabel = (text) => text,
}: SelectBoxProps<V>) {
  const { t } = useTranslation();
  const listId = useId();
  const button = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [ownValue, setOwnValue] = useState(defaultValue);
  const [opened, setOpened] = useState(false);
  // Which form the list was opened in. It is kept until the next opening, so that a resize can be
  // compared with it.
  const [sheet, setSheet] = useState(false);
  // An index into all items. It can point to a disabled or vanished option, so read `activeIndex`
  // instead.
  const [active, setActive] = useState(0);
  const [highlighted, setHighlighted] = useState(false);

  const locked = disabled || readonly;
  // Set while rendering, so React renders again at once with the list closed. Without it, the list
  // would reappear as soon as the lock is lifted.
  if (opened && locked) setOpened(false);
  const open = opened && !locked;
  const floating = open && !sheet;

  // An option's own label is kept; a plain value without `getOptionLabel` is shown as its text.
  const items: SelectOption<V>[] = options.map((option) =>
    typeof option === 'object' ? option : { value: option, label: getOptionLabel?.(option) ?? String(option) },
  );
  const current = value ?? ownValue;
  const selected = items.find((item) => item.value === current);
  // Positions in this list count only what can be chosen: with items 0 and 2 disabled out of four
  // it is [1, 3].
  const enabled = items.flatMap((item, index) => (item.disabled ? [] : [index]));
  // -1 when nothing can be chosen; no option has that index, so choosing and scrolling do nothing.
  const activeIndex = enabled.includes(active) ? active : (enabled[0] ?? -1);
  const name = translateLabel(ariaLabel ?? placeholder ?? 'Select');

  // Opens the list at the current option. The highlight is asked for only by an arrow, Home or End
  // key, not by a click.
  const show = (highlight = false) => {
    if (locked) return;
    setHighlighted(highlight);
    setSheet(isNarrow());
    // Without an enabled current option this gives 0, and `activeIndex` moves on to the first
    // enabled one if 0 is disabled.
    setActive(Math.max(0, enabled.find((index) => items[index]?.value === current) ?? 0));
    setOpened(true);
  };

  const close = (refocus: boolean) => {
    setOpened(false);
    if (refocus) button.current?.focus();
  };

  const choose = (index: number) => {
    const item = items[index];
    // Enter can arrive with index -1, so a missing item is as ordinary here as a disabled one. The
    // list then stays open.
    if (!item || item.disabled || locked) return;
    if (value === undefined) setOwnValue(item.value);
    onChange?.(item.value);
    // Only the floating form calls the focus back to the button; in the sheet this step leaves the
    // focus alone.
    close(floating);
  };

  /** Moves the active option and says where it went. */
  const move = (key: string): number => {
    // With [1, 3] enabled and 1 active, the position is 0: ArrowDown gives position 1 and so index
    // 3, and another one stays there.
    const position = enabled.indexOf(activeIndex);
    const last = enabled.length - 1;
    // End isn't in the table and falls through to `last`. A result of 0 is kept, since `??`
    // replaces only null and undefined.
    const next = { ArrowDown: Math.min(position + 1, last), ArrowUp: Math.max(position - 1, 0), Home: 0 }[key] ?? last;
    const index = enabled[next] ?? -1;
    setActive(index);
    setHighlighted(true);
    return index;
  };

  const handleButtonKey = (event: KeyboardEvent) => {
    if (locked) return;
    const { key } = event;
    if (key === 'Enter' || key === ' ') {
      // A closed one opens by the click that follows, unless the workspace around it takes the key.
      if (!open) return;
      // Else the button's own click would follow and open the list again right after the choice.
      event.preventDefault();
      choose(activeIndex);
    } else if (MOVES.includes(key)) {
      // Keeps the page from scrolling under the arrows, Home and End.
      event.preventDefault();
      if (open) move(key);
      else show(true);
    }
  };

  const handleSheetKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.preventDefault();
      // React passes events on to the component's ancestors even out of a portal, so an outer
      // dialog could close as well.
      event.stopPropagation();
      close(false);
    } else if (MOVES.includes(event.key)) {
      event.preventDefault();
      // The index is used straight from `move`, as the state it sets shows only in the next
      // render. Focusing the option sets the same index again.
      list.current?.querySelector<HTMLElement>(`[data-option-index="${move(event.key)}"]`)?.focus();
    }
  };

  useEffect(() => {
    if (!open) return;
    const closeAtOtherWidth = () => {
      // The form isn't switched while open: going from 1024 to 600 px closes a floating list, and
      // the next opening makes a sheet.
      if (isNarrow() !== sheet) setOpened(false);
    };
    window.addEventListener('resize', closeAtOtherWidth);
    return () => window.removeEventListener('resize', closeAtOtherWidth);
  }, [open, sheet]);

  // A child's layout effects run before its parent's, so the Popover is already shown and sized
  // when the option is scrolled to.
  useLayoutEffect(() => {
    if (!open) return;
    list.current?.querySelector(`[data-option-index="${activeIndex}"]`)?.scrollIntoView?.({ block: 'nearest' });
  }, [open, activeIndex]);

  // Shared by both forms, which exclude each other: one needs `sheet` to be false, the other true.
  // The options' ids are built on the same id.
  const listProps = { ref: list, id: listId, 'aria-label': name, tabIndex: -1 };
  const showOptions = () =>
    items.map((item, index) => (
      <button
        key={item.value}
        type="button"
        role="option"
        id={`${listId}-${index}`}
        data-option-index={index}
        data-highlighted={(highlighted && index === activeIndex) || undefined}
        aria-selected={item.value === current}
        disabled={item.disabled}
        tabIndex={sheet ? undefined : -1}
        className={classNames('quorvel-option', sheet && 'min-h-11')}
        onFocus={() => setActive(index)}
        onClick={(event) => {
          // Keeps the click from reaching handlers of the component's React ancestors, which would
          // get it even from the list in document.body.
          event.stopPropagation();
          choose(index);
        }}
      >
        <span className="min-w-0 flex-1 break-words">{translateLabel(item.label)}</span>
        {item.value === current && <Check aria-hidden />}
      </button>
    ));

  // While the list floats, aria-activedescendant tells assistive technology which option is
  // active, as the focus doesn't move there. In the sheet it is left out.
  return (
    <>
      <button
        ref={button}
        type="button"
        role="combobox"
        id={id}
        data-ui="select-trigger"
        disabled={disabled}
        aria-label={ariaLabel}
        aria-expanded={open}
        aria-haspopup={sheet ? 'dialog' : 'listbox'}
        aria-controls={open ? listId : undefined}
        aria-activedescendant={floating && activeIndex >= 0 ? `${listId}-${activeIndex}` : undefined}
        aria-invalid={error || undefined}
        aria-readonly={readonly || undefined}
        className={classNames(
          CONTROL_SURFACE,
          'flex h-control items-center justify-between gap-1.5 px-3 text-left max-md:min-h-11',
          open && 'border-accent hover:border-accent',
          readonly && 'cursor-default border-line-soft bg-surface-muted text-muted hover:border-line-soft',
          fitContent && 'w-fit max-w-full flex-none',
          className,
        )}
        onClick={() => (open ? close(true) : show())}
        onKeyDown={handleButtonKey}
        onBlur={() => {
          // The focus has already gone elsewhere, so it isn't called back. A sheet must stay open
          // here, because the focus moves into it.
          if (floating) close(false);
          onBlur?.();
        }}
      >
        <span className="grid min-w-0">
          <span className={classNames('truncate', !selected && 'text-subtle')}>
            {translateLabel(selected?.label ?? placeholder ?? 'Select')}
          </span>
          {fitContent && (
            // Takes the width of the longest label, one a line, and of its check mark: the list is as wide as the button.
            <span
              aria-hidden
              data-labels={items.map((item) => translateLabel(item.label)).join('\n')}
              className="invisible h-0 overflow-hidden pr-3 whitespace-pre before:content-[attr(data-labels)]"
            />
          )}
        </span>
        <ChevronDown
          aria-hidden
          className={classNames('size-4 flex-none text-muted transition-transform', open && 'rotate-180')}
        />
      </button>
      {floating &&
        createPortal(
          <Popover
            {...listProps}
            role="listbox"
            trigger={button}
            place={(around) => placeList(around, { reverse, align })}
            onClose={() => setOpened(false)}
            // A press on the list leaves the focus on the button.
            onMouseDown={(event) => event.preventDefault()}
          >
            {showOptions()}
          </Popover>,
          document.body,
        )}
      <Modal
        open={open && sheet}
        onClose={() => close(false)}
        label={name}
        overlayClassName="quorvel-sheet-overlay"
        className="quorvel-sheet"
      >
        <header className="flex flex-none items-center justify-between border-b border-line-soft py-2 pr-2 pl-5">
          <h2 className="text-h3 font-bold">{name}</h2>
          <button
            type="button"
            aria-label={translateLabel(closeLabel ?? t('common.close'))}
            className="grid size-11 place-items-center rounded-lg text-muted hover:bg-ink/6 hover:text-ink"
            onClick={() => close(false)}
          >
            <X aria-hidden className="size-5" />
          </button>
        </header>
        <div
          {...listProps}
          role="listbox"
          className="flex flex-col overflow-y-auto overscroll-contain p-2"
          onKeyDown={handleSheetKey}
        >
          {showOptions()}
        </div>
      </Modal>
    </>
  );
}

/**
 * Only the report changes to text; `value` and `defaultValue` still have the type of the options,
 * so the text "3" wouldn't select the number 3.
 */
interface StringSelectBoxProps<V extends SelectValue> extends Omit<SelectBoxProps<V>, 'onChange'> {
  onChange?: (value: string) => void;
}

/** The same control for callers that keep its value as text. */
export function StringSelectBox<V extends SelectValue>({ onChange, ...rest }: StringSelectBoxProps<V>) {
  return <SelectBox {...rest} onChange={(value) => onChange?.(String(value))} />;
}
