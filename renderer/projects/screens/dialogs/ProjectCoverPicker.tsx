import { Check, ImagePlus } from 'lucide-react';
import { type ReactNode, useEffect, useId, useRef } from 'react';
import { useTranslation } from '../../../text';
import { avatarGradient, Button } from '../../../ui';
import type { Project } from '../../model/project';
import { COVER_ACCEPT_TYPES, COVER_KEYS } from '../../model/projectCovers';
import { ProjectCoverImage } from './ProjectCoverImage';

interface ProjectCoverPickerProps {
  project: Pick<Project, 'name' | 'coverImageId'>;
  coverKey: string;
  onCoverKeyChange: (coverKey: string) => void;
  /** An object address given here is released when it is no longer shown. */
  localPreviewUrl: string | null;
  onPickFile: (file: File) => void;
  onClearImage: () => void;
  previewHeight?: number;
  previewBadge?: ReactNode;
  disabled?: boolean;
}

export function ProjectCoverPicker({
  project,
  coverKey,
  onCoverKeyChange,
  localPreviewUrl,
  onPickFile,
  onClearImage,
  previewHeight = 120,
  previewBadge,
  disabled = false,
}: ProjectCoverPickerProps) {
  const { t } = useTranslation();
  const titleId = useId();
  const fileInput = useRef<HTMLInputElement>(null);
  const hasImage = localPreviewUrl !== null || project.coverImageId !== undefined;

  useEffect(() => {
    if (localPreviewUrl?.startsWith('blob:')) return () => URL.revokeObjectURL(localPreviewUrl);
  }, [localPreviewUrl]);

  return (
    <fieldset aria-labelledby={titleId} className="flex min-w-0 flex-col gap-3">
      <div>
        <p id={titleId} className="text-label font-bold">
          {t('projectCover.banner')}
        </p>
        <p className="text-caption text-subtle">{t('projectCover.hint')}</p>
      </div>
      <div className="flex flex-wrap gap-4">
        <div
          // The shape that covers have on cards.
          className="quorvel-project-card__cover aspect-[17/6] max-w-full rounded-xl"
          style={{ height: previewHeight }}
        >
          <ProjectCoverImage project={{ ...project, coverKey }} localPreviewUrl={localPreviewUrl}>
            {previewBadge}
          </ProjectCoverImage>
        </div>
        <div className="flex min-w-56 flex-1 flex-col justify-between gap-2">
          <div className="flex flex-wrap gap-2">
            <Button size="sm" variant="subtle" disabled={disabled} onClick={() => fileInput.current?.click()}>
              <ImagePlus aria-hidden />
              {t('projectCover.upload')}
            </Button>
            {hasImage && (
              <Button size="sm" variant="ghost" disabled={disabled} onClick={onClearImage}>
                {t('projectCover.remove')}
              </Button>
            )}
          </div>
          <div className="flex flex-wrap gap-2">
            {COVER_KEYS.map((key) => (
              <button
                key={key}
                type="button"
                disabled={disabled}
                aria-label={t('projectCover.coverAria', { name: key })}
                aria-pressed={!hasImage && key === coverKey}
                onClick={() => {
                  onCoverKeyChange(key);
                  if (hasImage) onClearImage();
                }}
                className="grid size-control-sm place-items-center rounded-lg border-2 border-transparent bg-origin-border text-white transition-colors enabled:hover:border-line-strong disabled:opacity-45"
                style={{ backgroundImage: avatarGradient(key) }}
              >
                {/* A frame would look like the focus of the keyboard. */}
                {!hasImage && key === coverKey && <Check aria-hidden className="size-4" />}
              </button>
            ))}
          </div>
        </div>
      </div>
      <input
        ref={fileInput}
        type="file"
        hidden
        accept={COVER_ACCEPT_TYPES}
        onChange={({ target }) => {
          const [file] = target.files ?? [];
          // Otherwise choosing the same file again would be no change.
          target.value = '';
          if (file) onPickFile(file);
        }}
      />
    </fieldset>
  );
}
