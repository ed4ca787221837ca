import { Boxes, Eye, EyeOff, Trash2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from '../../../text';
import { BaseButton, classNames, EmptyState, IconButton } from '../../../ui';
import { Field } from '../../kit/Field';
import { stageableOutputs } from '../model/modelRules';
import type { ThreeDOps } from '../state/useThreeDOps';
import type { StagedAsset, ThreeDStaging } from '../state/useThreeDStaging';

const MOST = 4;

interface StageTabProps extends Pick<ThreeDOps, 'entries'> {
  staging: ThreeDStaging;
}

export function StageTab({ entries, staging }: StageTabProps) {
  const { t } = useTranslation();
  const { assets, adding, selectedId, notice } = staging;
  const selected = assets.find(({ id }) => id === selectedId);
  const candidates = useMemo(() => stageableOutputs(entries), [entries]);
  return (
    <section className="production-panel">
      <div className="production-panel__body">
        <div>
          <h2 className="production-panel__title">{t('production.stageTitle')}</h2>
          <p className="production-hint mt-1">{t('production.stageDescription')}</p>
        </div>
        <div className="grid grid-cols-2 gap-2">
          <BaseButton size="sm" variant="subtle" disabled={assets.length === 0} onClick={staging.fit}>
            {t('production.stageFit')}
          </BaseButton>
          <BaseButton size="sm" variant="subtle" disabled={assets.length === 0} onClick={staging.clear}>
            {t('production.stageClear')}
          </BaseButton>
        </div>
        {notice && (
          <p
            role="alert"
            className={classNames('production-hint', notice === 'limit' ? 'text-warning' : 'text-danger')}
          >
            {t(notice === 'limit' ? 'production.stageLimit' : 'production.stageLoadFailed')}
          </p>
        )}
        {assets.length === 0 ? (
          <EmptyState
            icon={<Boxes />}
            title={t('production.stageEmpty')}
            description={t('production.stageEmptyDescription')}
          />
        ) : (
          <ul className="grid gap-1.5">
            {assets.map((asset) => (
              <StagedAssetRow key={asset.id} asset={asset} selected={asset.id === selectedId} staging={staging} />
            ))}
          </ul>
        )}
        {selected && <TransformFields asset={selected} staging={staging} />}
        <Field label={t('production.tabHistory')}>
          {candidates.length === 0 && <p className="production-hint">{t('production.stageEmptyDescription')}</p>}
          {candidates.map((output) => {
            const isStaged = assets.some(({ sourceId }) => sourceId === output.id);
            return (
              <div key={output.id} className="maker-candidate">
                {output.thumbnailUrl ? (
                  <img src={output.thumbnailUrl} alt="" loading="lazy" />
                ) : (
                  <span aria-hidden>3D</span>
                )}
                <div className="min-w-0 flex-1">
                  <p title={output.name} className="mb-1.5 truncate font-semibold">
                    {output.name}
                  </p>
                  <BaseButton
                    size="sm"
                    variant="subtle"
                    busy={adding.includes(output.id)}
                    disabled={isStaged || assets.length >= MOST}
                    aria-label={`${t(isStaged ? 'production.addedToStage' : 'production.addToStage')}: ${output.name}`}
                    onClick={() => void staging.add(output)}
                  >
                    {t(isStaged ? 'production.addedToStage' : 'production.addToStage')}
                  </BaseButton>
                </div>
              </div>
            );
          })}
        </Field>
      </div>
    </section>
  );
}

interface StagedAssetRowProps {
  asset: StagedAsset;
  selected: boolean;
  staging: ThreeDStaging;
}

function StagedAssetRow({ asset: { id, label, visible, status }, selected, staging }: StagedAssetRowProps) {
  const { t } = useTranslation();
  return (
    <li className="maker-staged" data-selected={selected || undefined}>
      <button
        type="button"
        className="min-w-0 flex-1 text-left"
        aria-pressed={selected}
        onClick={() => staging.select(id)}
      >
        <span className="block truncate font-semibold">{label}</span>
        {status === 'error' && (
          <span className="block text-caption text-danger">{t('production.stageLoadFailed')}</span>
        )}
      </button>
      <IconButton
        size="sm"
        label={t(visible ? 'production.stageHidden' : 'production.stageVisible')}
        icon={visible ? <Eye aria-hidden /> : <EyeOff aria-hidden />}
        onClick={() => staging.toggleVisible(id)}
      />
      <IconButton
        size="sm"
        label={t('production.removeFromStage')}
        icon={<Trash2 aria-hidden />}
        onClick={() => staging.remove(id)}
      />
    </li>
  );
}

function TransformFields({ asset: { id, transform }, staging }: { asset: StagedAsset; staging: ThreeDStaging }) {
  const { t } = useTranslation();
  const { position, rotation, scale } = transform;
  const [x, y, z] = position;
  const move = (next: readonly [number, number, number]) => staging.updateTransform(id, { position: next });
  return (
    <Field label={t('production.stageTransform')}>
      <div key={id} className="grid grid-cols-3 gap-2">
        <StageNumberField label={t('production.stagePositionX')} value={x} onChange={(next) => move([next, y, z])} />
        <StageNumberField label={t('production.stagePositionY')} value={y} onChange={(next) => move([x, next, z])} />
        <StageNumberField label={t('production.stagePositionZ')} value={z} onChange={(next) => move([x, y, next])} />
        <StageNumberField
          label={t('production.stageRotationY')}
          step={0.05}
          value={rotation[1]}
          onChange={(next) => staging.updateTransform(id, { rotation: [rotation[0], next, rotation[2]] })}
        />
        <StageNumberField
          label={t('production.stageScale')}
          step={0.05}
          value={scale}
          onChange={(next) => staging.updateTransform(id, { scale: next })}
        />
      </div>
    </Field>
  );
}

interface StageNumberFieldProps {
  label: string;
  value: number;
  step?: number;
  onChange(value: number): void;
}

/** Shows what is typed as it is, such as a lone minus; only numbers leave it. */
function StageNumberField({ label, value, step = 0.1, onChange }: StageNumberFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <label className="grid gap-1 text-caption text-muted">
      {label}
      <input
        type="number"
        step={step}
        className="production-number w-full"
        value={typed ?? String(Number.isFinite(value) ? Math.round(value * 1000) / 1000 : 0)}
        onChange={({ target }) => {
          setTyped(target.value);
          if (Number.isFinite(target.valueAsNumber)) onChange(target.valueAsNumber);
        }}
        onBlur={({ target }) => {
          setTyped(null);
          if (target.value === '') onChange(0);
        }}
      />
    </label>
  );
}
