import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from '../../text';
import { ImageSlot } from '../../ui';
import { Field } from './Field';
import { useEntered } from './useEntered';

interface Reference {
  file: File;
  previewUrl: string | undefined;
}

/** The one picture that a model, or its texture, is made from. */
export function useReferenceImage(place: string) {
  const [file, enter] = useEntered<File | null>(`${place}:picture`, null);
  const [previewUrl, setPreviewUrl] = useState<string>();
  const fileRef = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (!file) return;
    const url = URL.createObjectURL(file);
    setPreviewUrl(url);
    return () => URL.revokeObjectURL(url);
  }, [file]);
  const setFile = useCallback(
    (chosen: File) => {
      if (chosen.type.startsWith('image/')) enter(chosen);
    },
    [enter],
  );
  const reference: Reference | null = file && { file, previewUrl };
  return { reference, fileRef, setFile, remove: useCallback(() => enter(null), [enter]) };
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
