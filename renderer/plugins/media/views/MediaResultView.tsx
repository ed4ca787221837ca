import './media.css';
import { type ReactNode, useState } from 'react';
import { translateKey } from '../../../text';
import { hasNoSpaces } from '../../../ui';
import { KeyedAudioPlayer } from '../../history/AudioPlayer';
import { reportBrokenSource } from '../../history/outputSources';
import type { MediaWorkspaceOutputKind } from '../../inputs/mediaInputConfig';
import { PictureWait } from '../pictures/PictureWait';
import { useImageRetries } from '../pictures/useImageRetries';
import { FullscreenPreview } from './FullscreenPreview';

interface ResultViewOutput {
  id: string;
  kind: MediaWorkspaceOutputKind;
  /** What can be shown or played of it. */
  src?: string;
  name: string;
  /** Of a sound. */
  coverSrc?: string;
  mock?: boolean;
  code?: string;
  caption?: string;
  /** While there is nothing to show. */
  placeholder?: ReactNode;
}

/** Narrower pictures, in pixels, are pixel art when they are sprites. */
const SMALL = 400;

interface Reference {
  name: string;
  src?: string;
}

interface MediaResultViewProps {
  outputs: readonly ResultViewOutput[];
  prompt?: string;
  options?: readonly { label: string; value: string }[];
  chips?: readonly string[];
  references?: readonly Reference[];
  /** How many references there were; the missing ones are empty squares. */
  missingReferenceCount?: number;
  /** Of the interface. */
  language: string;
  /** Below the outputs. */
  actions?: ReactNode;
  renderCode?(code: string, output: ResultViewOutput): ReactNode;
  /** Below each output. */
  renderActions?(output: ResultViewOutput): ReactNode;
  /** Beside the player of a sound. */
  renderAudioActions?(output: ResultViewOutput): ReactNode;
  /** `stage` fills its place, `detail` is a column of its own height. */
  layout?: 'detail' | 'stage';
  showMetadata?: boolean;
}

/** Generated outputs, with what they were made from. */
export function MediaResultView({
  outputs,
  prompt = '',
  options = [],
  chips = [],
  references = [],
  missingReferenceCount = 0,
  language,
  actions,
  renderCode,
  renderActions,
  renderAudioActions,
  layout = 'detail',
  showMetadata = true,
}: MediaResultViewProps) {
  const text = (name: string) => translateKey(`media.${name}`, language);
  const [preview, setPreview] = useState<{ src: string; alt: string } | null>(null);

  const showContent = (output: ResultViewOutput) => {
    const { kind, src, name, coverSrc, code, placeholder } = output;
    if (kind === 'audio' || kind === 'sound_code') {
      return (
        <>
          {coverSrc ? <img className="quorvel-result__cover" src={coverSrc} alt="" decoding="async" /> : placeholder}
          {kind === 'audio' && src && (
            <KeyedAudioPlayer src={src} language={language} trailingAction={renderAudioActions?.(output)} />
          )}
          {kind === 'sound_code' && code && renderCode?.(code, output)}
        </>
      );
    }
    if (!src) return placeholder;
    return (
      <button
        type="button"
        className="quorvel-result__picture"
        data-kind={kind}
        aria-label={text('viewFullscreen')}
        onClick={() => setPreview({ src, alt: name })}
      >
        <ResultImage key={src} {...{ src, name }} />
      </button>
    );
  };

  return (
    <div className="quorvel-result" data-layout={layout}>
      <div className="quorvel-result__outputs" data-several={outputs.length > 1 || undefined}>
        {outputs.map((output) => (
          <figure key={output.id}>
            {showContent(output)}
            {output.mock && <p className="text-caption text-warning">{text('mockResult')}</p>}
            {output.caption && <figcaption className="text-caption text-muted">{output.caption}</figcaption>}
            {renderActions?.(output)}
          </figure>
        ))}
      </div>
      {actions}
      {showMetadata && (
        <>
          <section>
            <h3>{text('prompt')}</h3>
            <p className="whitespace-pre-wrap text-muted" data-unspaced={hasNoSpaces(prompt) || undefined}>
              {prompt || text('noPrompt')}
            </p>
          </section>
          {options.length + chips.length > 0 && (
            <section>
              <h3>{text('inspectorOption')}</h3>
              <ul className="quorvel-pills">
                {options.map(({ label, value }) => (
                  <li key={label}>
                    <span>{label}</span> {value}
                  </li>
                ))}
                {chips.map((chip) => (
                  <li key={`chip ${chip}`}>{chip}</li>
                ))}
              </ul>
            </section>
          )}
          <section>
            <h3>{text('referenceImages')}</h3>
            <References
              {...{ references, missingReferenceCount }}
              none={text('noReferenceImages')}
              onOpen={setPreview}
            />
          </section>
        </>
      )}
      {preview && <FullscreenPreview image={preview} language={language} onClose={() => setPreview(null)} />}
    </div>
  );
}

function ResultImage({ src, name }: { src: string; name: string }) {
  const { key, isMissing, onError } = useImageRetries();
  const [isShown, setShown] = useState(false);
  const show = async (image: HTMLImageElement) => {
    image.toggleAttribute('data-small', image.naturalWidth < SMALL);
    // Shown once it is decoded: a large picture would appear in strips.
    await image.decode().catch(() => {});
    setShown(true);
  };
  return (
    <>
      {!isShown && <PictureWait isMissing={isMissing} />}
      <img
        key={key}
        className="quorvel-result__image"
        data-shown={isShown || undefined}
        src={src}
        alt={name}
        decoding="async"
        onLoad={({ currentTarget }) => void show(currentTarget)}
        onError={() => {
          reportBrokenSource(src);
          onError();
        }}
      />
    </>
  );
}

interface ReferencesProps {
  references: readonly Reference[];
  missingReferenceCount: number;
  none: string;
  onOpen(image: { src: string; alt: string }): void;
}

function References({ references, missingReferenceCount, none, onOpen }: ReferencesProps) {
  const missing = Math.max(0, missingReferenceCount - references.length);
  if (references.length + missing === 0) return <p className="text-subtle italic">{none}</p>;
  return (
    <div className="quorvel-references">
      {references.map(({ name, src }, index) =>
        src ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat.
          <button key={index} type="button" title={name} onClick={() => onOpen({ src, alt: name })}>
            <img className="quorvel-references__picture" src={src} alt={name} loading="lazy" decoding="async" />
          </button>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: names may repeat.
          <span key={index} title={name} />
        ),
      )}
      {Array.from({ length: missing }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: empty squares are all alike.
        <span key={`missing ${index}`} />
      ))}
    </div>
  );
}
