import { type ComponentType, type ReactNode, useEffect, useId, useState } from 'react';
import { useServices } from '../../core/services';
import { useUiText } from '../../text';
import { Button, DialogLayout, Modal, TextInput } from '../../ui';
import type { ProjectAsset } from '../model/projectAsset';

/** What the shell lends the preview of a model. */
export interface ModelViewProps {
  model: 'character';
  /** Ends in "#" and the file's name, which tells its format. */
  modelUrl: string;
  fill: boolean;
  fallbackToMock: false;
  onLoadError(): void;
}

interface AssetPreviewDialogProps {
  asset: ProjectAsset;
  onClose(): void;
  Viewport3D?: ComponentType<ModelViewProps>;
}

type Source = { state: 'loading' } | { state: 'failed' } | { state: 'ready'; text: string };

/** Browsers detect the type of every picture and sound from its bytes, except SVG. */
const typeOf = (name: string) => (/\.svg$/i.test(name) ? 'image/svg+xml' : '');

/** The address of a picture, sound or model; of sound code its text. */
function useAssetSource({ kind, name, localPath, url, code }: ProjectAsset): Source {
  const { scopedFs } = useServices();
  const given = kind === 'sound_code' ? code : localPath ? undefined : url;
  const [read, setRead] = useState<Source>({ state: 'loading' });
  useEffect(() => {
    if (given !== undefined) return;
    let isCurrent = true;
    let address: string | null = null;
    const readFile = async (): Promise<string> => {
      if (!localPath) throw new Error('no file');
      if (kind === 'sound_code') return scopedFs.readTextFile(localPath);
      const file = new Blob([await scopedFs.readFileBytes(localPath)], { type: typeOf(name) });
      if (!isCurrent) return '';
      address = URL.createObjectURL(file);
      return address;
    };
    const show = (source: Source) => {
      if (isCurrent) setRead(source);
    };
    setRead({ state: 'loading' });
    readFile().then(
      (text) => show({ state: 'ready', text }),
      () => show(url && kind !== 'sound_code' ? { state: 'ready', text: url } : { state: 'failed' }),
    );
    return () => {
      isCurrent = false;
      if (address) URL.revokeObjectURL(address);
    };
  }, [scopedFs, given, name, localPath, url, kind]);
  return given === undefined ? read : { state: 'ready', text: given };
}

export function AssetPreviewDialog({ asset, onClose, Viewport3D }: AssetPreviewDialogProps) {
  const ui = useUiText();
  const titleId = useId();
  const source = useAssetSource(asset);
  const [failed, setFailed] = useState(false);
  const fail = () => setFailed(true);

  const preview = (text: string): ReactNode => {
    switch (asset.kind) {
      case 'sound_code':
        return <pre className="asset-preview__code">{text}</pre>;
      case 'audio':
        // biome-ignore lint/a11y/useMediaCaption: nobody has written down what sounds are heard.
        return <audio controls src={text} onError={fail} className="w-full" />;
      case 'spritesheet':
        return <SheetPreview source={text} onError={fail} />;
      case 'model':
        return Viewport3D ? (
          <div className="asset-preview__model">
            <Viewport3D
              model="character"
              modelUrl={`${text}#${encodeURIComponent(asset.name)}`}
              fill
              fallbackToMock={false}
              onLoadError={fail}
            />
          </div>
        ) : (
          <Unavailable />
        );
      default:
        return <img src={text} alt={asset.name} onError={fail} className="asset-preview__image" />;
    }
  };

  return (
    <Modal
      open
      onClose={onClose}
      labelledBy={titleId}
      overlayClassName="quorvel-modal-overlay"
      className="quorvel-modal"
    >
      <DialogLayout
        title={<span id={titleId}>{asset.name}</span>}
        footer={<Button onClick={onClose}>{ui('Close')}</Button>}
      >
        <div className="asset-preview">
          {failed || source.state === 'failed' ? (
            <Unavailable />
          ) : source.state === 'loading' ? (
            <p role="status">{ui('Loading...')}</p>
          ) : (
            preview(source.text)
          )}
        </div>
      </DialogLayout>
    </Modal>
  );
}

function Unavailable() {
  const ui = useUiText();
  return <p className="text-muted">{ui('Preview unavailable')}</p>;
}

const FRAME_MS = 100;
const MAX_CELLS = 64;

const cellCount = (text: string): number => {
  const count = Number(text);
  return Number.isInteger(count) && count >= 1 && count <= MAX_CELLS ? count : 1;
};
/** Where a cell lies, as a background's position counts it. */
const placeOf = (cell: number, cells: number) => `${cells > 1 ? (cell * 100) / (cells - 1) : 0}%`;

/** Shows the cells of a sheet one after another. */
function SheetPreview({ source, onError }: { source: string; onError(): void }) {
  const ui = useUiText();
  const fieldId = useId();
  const [columns, setColumns] = useState(1);
  const [rows, setRows] = useState(1);
  const [frame, setFrame] = useState(0);
  const [playing, setPlaying] = useState(false);

  useEffect(() => {
    if (!playing) return;
    const timer = setInterval(() => setFrame((shown) => (shown + 1) % (columns * rows)), FRAME_MS);
    return () => clearInterval(timer);
  }, [playing, columns, rows]);

  const sizeField = (label: string, value: number, change: (count: number) => void) => (
    <div className="flex items-center gap-2 text-label text-muted">
      <label htmlFor={`${fieldId}-${label}`}>{ui(label)}</label>
      <TextInput
        id={`${fieldId}-${label}`}
        size="sm"
        type="number"
        min={1}
        max={MAX_CELLS}
        value={value}
        className="w-16"
        onChange={(event) => {
          change(cellCount(event.target.value));
          setFrame(0);
        }}
      />
    </div>
  );

  return (
    <>
      {/* A CSS background has no error event. */}
      <img src={source} alt="" hidden onError={onError} />
      <div
        role="img"
        aria-label={`${frame + 1} / ${columns * rows}`}
        className="asset-preview__frame"
        style={{
          backgroundImage: `url(${JSON.stringify(source)})`,
          backgroundSize: `${columns * 100}% ${rows * 100}%`,
          backgroundPosition: `${placeOf(frame % columns, columns)} ${placeOf(Math.floor(frame / columns), rows)}`,
        }}
      />
      <div className="flex flex-wrap items-center justify-center gap-4">
        {sizeField('Columns', columns, setColumns)}
        {sizeField('Rows', rows, setRows)}
        <Button size="sm" onClick={() => setPlaying(!playing)}>
          {ui(playing ? 'Pause' : 'Play')}
        </Button>
      </div>
    </>
  );
}
