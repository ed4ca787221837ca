import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../text';
import { ImageSlot } from '../../ui';
import { Field } from './Field';

interface Reference {
  file: File;
  previewUrl: string;
}

/** The one picture that a model, or its texture, is made from. */
export function useReferenceImage() {
  const [reference, setReference] = useState<Reference | null>(null);
  const held = useRef<Reference | null>(null);
  const fileRef = useRef<HTMLInputElement>(null);
  const replace = useCallback((next: Reference | null) => {
    if (held.current) URL.revokeObjectURL(held.current.previewUrl);
    held.current = next;
    setReference(next);
  }, []);
  const setFile = useCallback(
    (file: File) => {
      if (file.type.startsWith('image/')) replace({ file, previewUrl: URL.createObjectURL(file) });
    },
    [replace],
  );
  useEffect(
    () => () => {
      if (held.current) URL.revokeObjectURL(held.current.previewUrl);
    },
    [],
  );
  return { reference, fileRef, setFile, remove: useCallback(() => replace(null), [replace]) };
}

interface ReferenceImagePickerProps {
  reference: Reference | null;
  fileRef: RefObject<HTMLInputElement | null>;
  setFile(file: File): void;
  remove(): void;
}

export function ReferenceImagePicker({ reference, fileRef, setFile, remove }: ReferenceImagePickerProps) {
  const { t } = useTranslation();
  return (
    <Field label={t('production.referenceImage')}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: dropping is a second way to what the button does. */}
      <div
        className="production-reference"
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          event.preventDefault();
          const [file] = event.dataTransfer.files;
          if (file) setFile(file);
        }}
      >
        <ImageSlot
          src={reference?.previewUrl}
          name={reference?.file.name}
          uploadLabel={t('media.uploadImage')}
          removeLabel={t('media.removeReference')}
          onPick={() => fileRef.current?.click()}
          onRemove={remove}
        />
      </div>
      <input
        ref={fileRef}
        type="file"
        accept="image/*"
        hidden
        aria-label={t('media.uploadImage')}
        onChange={({ target }) => {
          const [file] = target.files ?? [];
          if (file) setFile(file);
          // The same file can be chosen again.
          target.value = '';
        }}
      />
    </Field>
  );
}
