import { translateKey } from '../../text';
import { classNames, StringSelectBox } from '../../ui';

interface UseInSelectProps {
  /** Of the interface. */
  language: string;
  targets: readonly { value: string; label: string }[];
  onSelect(value: string): void;
  className?: string;
}

/** Sends something on to another plugin. */
export function UseInSelect({ language, targets, onSelect, className }: UseInSelectProps) {
  if (targets.length === 0) return null;
  const label = translateKey('common.useIn', language);
  return (
    <StringSelectBox
      ariaLabel={label}
      placeholder={label}
      options={targets}
      value=""
      onChange={onSelect}
      // It names what it does, and holds no value that could be missing.
      className={classNames('[&_span]:text-ink', className)}
    />
  );
}
