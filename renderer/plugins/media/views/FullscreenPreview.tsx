import { X } from 'lucide-react';
import { useState } from 'react';
import { translateKey } from '../../../text';
import { Modal } from '../../../ui';

interface FullscreenPreviewProps {
  image: { src: string; alt: string };
  /** Of the interface. */
  language: string;
  onClose(): void;
}

/** One picture as large as the window lets it be. */
export function FullscreenPreview({ image, language, onClose }: FullscreenPreviewProps) {
  const text = (name: string) => translateKey(`media.${name}`, language);
  const [failed, setFailed] = useState<string | null>(null);
  const hasFailed = failed === image.src;
  return (
    <Modal
      open
      onClose={onClose}
      label={text('viewFullscreen')}
      overlayClassName="quorvel-preview-overlay"
      className="quorvel-preview"
    >
      <button type="button" className="quorvel-preview__close" aria-label={text('closePreview')} onClick={onClose}>
        <X aria-hidden />
      </button>
      {hasFailed ? (
        <p role="alert" className="max-w-prose p-6 text-center text-balance">
          {text('previewLoadFailed')}
        </p>
      ) : (
        <img
          key={image.src}
          className="quorvel-preview__image"
          src={image.src}
          alt={image.alt}
          decoding="async"
          fetchPriority="high"
          onError={() => setFailed(image.src)}
        />
      )}
    </Modal>
  );
}
