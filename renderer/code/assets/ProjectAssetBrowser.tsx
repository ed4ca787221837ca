import { AudioLines, Box, FileCode, Image as ImageIcon, LayoutGrid, List, type LucideIcon } from 'lucide-react';
import { type ComponentType, useMemo, useRef, useState } from 'react';
import { comparableText } from '../../core/comparableText';
import { reportBrokenSource, useOutputSources } from '../../plugins/history/outputSources';
import { compareText, useTranslation, useUiText } from '../../text';
import { BaseButton, Button, failureText, IconButton, Spinner, TextInput, ToolbarSelect } from '../../ui';
import { PROJECT_ASSET_DRAG } from '../model/dragTypes';
import type { ProjectAsset } from '../model/projectAsset';
import { AssetPreviewDialog, type ModelViewProps } from './AssetPreviewDialog';

const PAGE = 60;
const KINDS = ['image', 'spritesheet', 'audio', 'model', 'sound_code'] as const;

const KIND_ICONS: Record<ProjectAsset['kind'], LucideIcon> = {
  image: ImageIcon,
  spritesheet: ImageIcon,
  audio: AudioLines,
  model: Box,
  sound_code: FileCode,
};

export interface ProjectAssetBrowserProps {
  assets: readonly ProjectAsset[];
  /** Earlier copies in the target folder, by the assets' ids. */
  addedPaths: Readonly<Record<string, string>>;
  loading: boolean;
  /** Loads the older ones too, for whoever looks for something; absent when all are there. */
  onSeek?(): void;
  /** Assets can be added: the code folder lies on the disk. */
  live: boolean;
  targetName: string;
  /** Gives the copy's path, or nothing when there is none; `force` makes another copy. */
  onAdd(assetId: string, force: boolean): Promise<string | null | undefined>;
  error?: string | null;
  Viewport3D?: ComponentType<ModelViewProps>;
}

/** What the other plugins of the project made, to be copied into the code folder. */
export function ProjectAssetBrowser({
  assets,
  addedPaths,
  loading,
  live,
  targetName,
  ...props
}: ProjectAssetBrowserProps) {
  const { t } = useTranslation();
  const ui = useUiText();
  const [search, setSearch] = useState('');
  const [kind, setKind] = useState<(typeof KINDS)[number] | 'all'>('all');
  const [sort, setSort] = useState<'newest' | 'name'>('newest');
  const [isList, setIsList] = useState(false);
  const [count, setCount] = useState(PAGE);
  const [checked, setChecked] = useState<ReadonlySet<string>>(new Set());
  /** Why assets could not be added the last time, by their ids. */
  const [failures, setFailures] = useState<Readonly<Record<string, string | null>>>({});
  const [progress, setProgress] = useState<{ done: number; of: number } | null>(null);
  const [addingId, setAddingId] = useState<string | null>(null);
  const [preview, setPreview] = useState<ProjectAsset | null>(null);
  const isAdding = useRef(false);

  const matching = useMemo(() => {
    const wanted = comparableText(search.trim());
    const found = assets.filter(
      (asset) => (kind === 'all' || asset.kind === kind) && comparableText(asset.name).includes(wanted),
    );
    return sort === 'name' ? found.sort((a, b) => compareText(a.name, b.name)) : found;
  }, [assets, search, kind, sort]);

  const waiting = (
    <div className="m-auto flex items-center gap-2 text-muted">
      <Spinner label={t('code.assetsLoading')} />
      <span aria-hidden>{t('code.assetsLoading')}</span>
    </div>
  );
  if (loading && assets.length === 0) return waiting;

  const failedIds = assets.flatMap(({ id }) => (failures[id] ? id : []));
  const checkedIds = assets.flatMap(({ id }) => (checked.has(id) ? id : []));
  const adding = addingId !== null;

  const add = async (ids: readonly string[], force = false) => {
    if (isAdding.current || !live) return;
    isAdding.current = true;
    setProgress({ done: 0, of: ids.length });
    for (const [index, id] of ids.entries()) {
      setAddingId(id);
      const failure = await props.onAdd(id, force).then(
        (path) => (path ? null : ui('Asset could not be added')),
        (error: unknown) => failureText(error),
      );
      setFailures((known) => ({ ...known, [id]: failure }));
      setProgress({ done: index + 1, of: ids.length });
    }
    setAddingId(null);
    isAdding.current = false;
  };

  return (
    <div className="assets">
      <div className="assets__tools">
        <TextInput
          size="sm"
          type="search"
          aria-label={ui('Search assets')}
          placeholder={ui('Search assets')}
          value={search}
          className="min-w-20 max-w-44 flex-[1_1_5rem]"
          onChange={(event) => {
            setSearch(event.target.value);
            setCount(PAGE);
            props.onSeek?.();
          }}
        />
        <ToolbarSelect
          ariaLabel={ui('Asset type')}
          options={['all' as const, ...KINDS]}
          getOptionLabel={(option) => (option === 'all' ? ui('All') : option)}
          value={kind}
          className="min-w-0"
          onChange={(next) => {
            setKind(next);
            setCount(PAGE);
            props.onSeek?.();
          }}
        />
        <ToolbarSelect
          ariaLabel={ui('Sort')}
          options={[
            { value: 'newest' as const, label: ui('Newest') },
            { value: 'name' as const, label: ui('Name') },
          ]}
          value={sort}
          className="min-w-0"
          onChange={(next) => {
            setSort(next);
            if (next === 'name') props.onSeek?.();
          }}
        />
        <IconButton
          size="sm"
          label={ui(isList ? 'Cards' : 'List')}
          icon={isList ? <LayoutGrid /> : <List />}
          onClick={() => setIsList(!isList)}
        />
        <span className="ml-auto" />
        {failedIds.length > 0 && (
          <Button size="sm" disabled={adding} onClick={() => void add(failedIds)}>
            {ui('Retry failed')}
          </Button>
        )}
        <BaseButton
          size="sm"
          disabled={!live || adding || checkedIds.length === 0}
          onClick={() => void add(checkedIds)}
        >
          {`${ui('Add selected')} (${checkedIds.length})`}
        </BaseButton>
      </div>
      <div className="assets__scroll">
        <p className="assets__target">
          {progress && <span role="status">{`${progress.done}/${progress.of}`}</span>}
          <span>{t('code.assetsTarget', { name: targetName })}</span>
        </p>
        {props.error && (
          <p role="alert" className="text-danger">
            {props.error}
          </p>
        )}
        {assets.length === 0 && <p className="assets__empty">{t('code.assetsEmpty')}</p>}
        {assets.length > 0 && matching.length === 0 && !loading && (
          <p className="assets__empty">{ui('No matching assets')}</p>
        )}
        <ul className="assets__items" data-list={isList || undefined}>
          {matching.slice(0, count).map((asset) => (
            <AssetItem
              key={asset.id}
              asset={asset}
              checked={checked.has(asset.id)}
              addedPath={addedPaths[asset.id]}
              failure={failures[asset.id]}
              live={live}
              adding={adding}
              isBeingAdded={addingId === asset.id}
              onCheck={() =>
                setChecked((ids) => {
                  const next = new Set(ids);
                  if (!next.delete(asset.id)) next.add(asset.id);
                  return next;
                })
              }
              onAdd={(force) => void add([asset.id], force)}
              onPreview={() => setPreview(asset)}
            />
          ))}
        </ul>
        {loading && matching.length < count && waiting}
        {(matching.length > count || props.onSeek) && (
          <Button
            size="sm"
            className="self-center"
            onClick={() => {
              setCount(count + PAGE);
              props.onSeek?.();
            }}
          >
            {ui('Load more')}
          </Button>
        )}
      </div>
      {preview && <AssetPreviewDialog asset={preview} onClose={() => setPreview(null)} Viewport3D={props.Viewport3D} />}
    </div>
  );
}

interface AssetItemProps {
  asset: ProjectAsset;
  checked: boolean;
  addedPath?: string;
  failure?: string | null;
  live: boolean;
  adding: boolean;
  isBeingAdded: boolean;
  onCheck(): void;
  onAdd(force: boolean): void;
  onPreview(): void;
}

function AssetItem({ asset, checked, addedPath, failure, live, adding, isBeingAdded, ...actions }: AssetItemProps) {
  const { t } = useTranslation();
  const ui = useUiText();
  return (
    <li
      className="asset"
      draggable={live}
      onDragStart={(event) => {
        event.dataTransfer.setData(PROJECT_ASSET_DRAG, asset.id);
        event.dataTransfer.effectAllowed = 'copy';
      }}
    >
      <AssetPicture asset={asset} />
      <div className="asset__text">
        <label title={asset.name}>
          <input type="checkbox" aria-label={asset.name} checked={checked} onChange={actions.onCheck} />
          <CutName name={asset.name} />
        </label>
        <span className="text-subtle">{asset.origin}</span>
        {addedPath !== undefined && (
          <span className="truncate text-muted" title={addedPath}>{`${ui('Already added')}: ${addedPath}`}</span>
        )}
        {failure && (
          <span role="alert" className="text-danger">
            {failure}
          </span>
        )}
      </div>
      <div className="asset__actions">
        <button type="button" onClick={actions.onPreview}>
          {ui('Preview')}
        </button>
        {addedPath !== undefined && (
          <button type="button" disabled={adding || !live} onClick={() => actions.onAdd(true)}>
            {ui('Add copy')}
          </button>
        )}
        <button
          type="button"
          disabled={!live || adding}
          aria-label={t('code.assetAddNamed', { name: asset.name })}
          onClick={() => actions.onAdd(false)}
        >
          {t(isBeingAdded ? 'code.assetAdding' : 'code.assetAdd')}
        </button>
      </div>
    </li>
  );
}

/** Generated files differ at the end of their names: a long one gives up its middle. */
function CutName({ name }: { name: string }) {
  // Names from Macs may be decomposed: a Korean syllable would be torn apart.
  const letters = [...name.normalize('NFC')];
  const end = letters.splice(-10).join('');
  return (
    <span aria-hidden className="flex min-w-0">
      <span className="truncate whitespace-pre">{letters.join('')}</span>
      <span className="flex-none whitespace-pre">{end}</span>
    </span>
  );
}

function AssetPicture({ asset }: { asset: ProjectAsset }) {
  const { id, kind, thumbnailUrl } = asset;
  const [failed, setFailed] = useState<string | null>(null);
  // What people have edited or exported is only on the disk.
  const sources = useOutputSources(kind === 'image' || kind === 'spritesheet' ? [asset] : []);
  const source = kind === 'model' ? thumbnailUrl : sources.get(id);
  const Icon = KIND_ICONS[kind];
  return (
    <div className="asset__picture">
      {source && source !== failed ? (
        <img
          src={source}
          alt=""
          loading="lazy"
          draggable={false}
          onError={() => {
            reportBrokenSource(source);
            setFailed(source);
          }}
        />
      ) : (
        <Icon aria-hidden />
      )}
    </div>
  );
}
