import { translateKey } from '../../text';
import { StringSelectBox } from '../../ui';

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
      options={[{ value: '', label }, ...targets]}
      value=""
      onChange={(value) => value && onSelect(value)}
      className={className}
    />
  );
}
