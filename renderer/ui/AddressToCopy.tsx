import { useRef, useState } from 'react';
import { useTranslation } from '../text';
import { Button } from './Button';
import { ControlRow } from './layoutPieces';
import { TextInput } from './TextInput';

interface AddressToCopyProps {
  /** What was handed to the system's browser. */
  address: string;
}

/** For while the browser is waited for: on some computers no program opens web addresses, and nobody learns of it. */
export function AddressToCopy({ address }: AddressToCopyProps) {
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  const [copied, setCopied] = useState<string | null>(null);
  const copy = () => {
    navigator.clipboard.writeText(address).then(
      () => setCopied(address),
      // Selected, it can be copied with the keyboard.
      () => field.current?.select(),
    );
  };
  return (
    <div className="flex flex-col gap-1.5">
      <p className="text-caption text-subtle">{t('common.noBrowserOpened')}</p>
      <ControlRow>
        <TextInput
          ref={field}
          size="sm"
          readOnly
          readOnlyStyle
          value={address}
          aria-label={t('common.webAddress')}
          onFocus={({ target }) => target.select()}
        />
        <Button size="sm" variant="subtle" onClick={copy}>
          {t(copied === address ? 'common.addressCopied' : 'common.copyAddress')}
        </Button>
      </ControlRow>
    </div>
  );
}
