import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { usablePicture } from '../../plugins/media/pictures/referencePicture';
import { useTranslation } from '../../text';
import { ImageSlot } from '../../ui';
import { Field } from './Field';

interface Reference {
  file: File;
  previewUrl: string | undefined;
}

/** The one picture that a model, or its texture, is made from. */
export function useReferenceImage() {
  const [file, hold] = useState<File | null>(null);
  const [previewUrl, setPreviewUrl] = useState<string>();
  const choices = useRef(0);
  const fileRef = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (!file) return;
    const url = URL.createObjectURL(file);
    setPreviewUrl(url);
    return () => URL.revokeObjectURL(url);
  }, [file]);
  /** null takes the picture away. */
  const setFile = useCallback(async (chosen: File | null) => {
    choices.current += 1;
    const choice = choices.current;
    hold(null);
    if (!chosen) return;
    try {
      const picture = await usablePicture(chosen);
      if (choice === choices.current) hold(picture);
    } catch (error) {
      console.warn('Could not read a reference picture.', error);
    }
  }, []);
  const reference: Reference | null = file && { file, previewUrl };
  return { reference, fileRef, setFile };
}

interface ReferenceImagePickerProps {
  reference: Reference | null;
  fileRef: RefObject<HTMLInputElement | null>;
  setFile(file: File | null): Promise<void>;
}

export function ReferenceImagePicker({ reference, fileRef, setFile }: ReferenceImagePickerProps) {
  const { t } = useTranslation();
  return (
    <Field label={t('production.referenceImage')}>
      <div className="production-reference">
        <ImageSlot
          src={reference?.previewUrl}
          name={reference?.file.name}
          uploadLabel={t('media.uploadImage')}
          removeLabel={t('media.removeReference')}
          onPick={() => fileRef.current?.click()}
          onRemove={() => void setFile(null)}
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
          if (file?.type.startsWith('image/')) void setFile(file);
          // The same file can be chosen again.
          target.value = '';
        }}
      />
    </Field>
  );
}
