import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { usablePicture } from '../../plugins/media/pictures/referencePicture';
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
  const [file, enter] = useEntered<File | null>(place, 'picture', null);
  const [previewUrl, setPreviewUrl] = useState<string>();
  /** Of the file that was chosen last, if it shows no picture. */
  const [unreadableName, setUnreadableName] = useState<string | null>(null);
  const choices = useRef(0);
  const fileRef = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (!file) return;
    const url = URL.createObjectURL(file);
    setPreviewUrl(url);
    return () => URL.revokeObjectURL(url);
  }, [file]);
  /** null takes the picture away. */
  const setFile = useCallback(
    async (chosen: File | null) => {
      choices.current += 1;
      const choice = choices.current;
      setUnreadableName(null);
      enter(null);
      if (!chosen) return;
      try {
        const picture = await usablePicture(chosen);
        if (choice === choices.current) enter(picture);
      } catch (error) {
        console.warn('Could not read a reference picture.', error);
        if (choice === choices.current) setUnreadableName(chosen.name);
      }
    },
    [enter],
  );
  const reference: Reference | null = file && { file, previewUrl };
  return { reference, unreadableName, fileRef, setFile };
}

interface ReferenceImagePickerProps {
  reference: Reference | null;
  unreadableName: string | null;
  fileRef: RefObject<HTMLInputElement | null>;
  setFile(file: File | null): Promise<void>;
}

export function ReferenceImagePicker({ reference, unreadableName, fileRef, setFile }: ReferenceImagePickerProps) {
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
          if (file) void setFile(file);
        }}
      >
        <ImageSlot
          src={reference?.previewUrl}
          name={reference?.file.name}
          uploadLabel={t('media.uploadImage')}
          removeLabel={t('media.removeReference')}
          onPick={() => fileRef.current?.click()}
          onRemove={() => void setFile(null)}
        />
      </div>
      {unreadableName !== null && (
        <p role="alert" className="production-hint text-danger">
          {t('media.referenceUnreadable', { names: unreadableName })}
        </p>
      )}
      <input
        ref={fileRef}
        type="file"
        accept="image/*"
        hidden
        aria-label={t('media.uploadImage')}
        onChange={({ target }) => {
          const [file] = target.files ?? [];
          if (file) void setFile(file);
          // The same file can be chosen again.
          target.value = '';
        }}
      />
    </Field>
  );
}
