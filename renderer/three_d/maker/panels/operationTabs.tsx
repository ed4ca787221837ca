// The tabs that send a job: a new model, another mesh, a texture, a skeleton.
import { Bone, Paintbrush, Shapes, Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useServices } from '../../../core/services';
import type { ThreeDGeneration } from '../../../plugins/threeD/threeDGeneration';
import { GenerateButton } from '../../../plugins/workspace-kit/GenerateButton';
import type { ProjectPluginContext } from '../../../plugins/workspaces/projectPluginContext';
import { useUiLanguage, useUiText } from '../../../text';
import { SelectBox, Spinner } from '../../../ui';
import { Field, SegmentedField } from '../../kit/Field';
import { ReferenceImagePicker, useReferenceImage } from '../../kit/ReferenceImage';
import { useHandedPicture } from '../../kit/useHandedPicture';
import { DEFAULT_FACE_LIMIT, FACE_LIMIT_RANGES, type Topology } from '../model/modelRules';
import { disabledReason } from '../model/threeDModel';
import type { ThreeDOps } from '../state/useThreeDOps';
import { FaceLimitField, ThreeDOperationPanel } from './ThreeDOperationPanel';

interface OperationTabProps {
  ops: ThreeDOps;
  creditCost?: number;
}

const choices = <Value extends string>(values: readonly Value[]) => values.map((value) => ({ value, label: value }));

interface TopologyFieldProps<Value extends Topology> {
  options: readonly Value[];
  value: Value;
  disabled: boolean;
  onChange(value: Value): void;
}

function TopologyField<Value extends Topology>({ options, ...choice }: TopologyFieldProps<Value>) {
  const text = useUiText();
  return <SegmentedField label={text('토폴로지 타입')} options={choices(options)} {...choice} />;
}

const GENERATED_TOPOLOGIES = ['triangle', 'quad', 'lowpoly'] as const;

export function InputTab({ ops, creditCost, channel }: OperationTabProps & { channel: ProjectPluginContext }) {
  const language = useUiLanguage();
  const picker = useReferenceImage();
  const [topology, setTopology] = useState<Topology>('quad');
  useHandedPicture(channel, picker.setFile);
  const { reference } = picker;
  return (
    <ThreeDOperationPanel
      Icon={Sparkles}
      title="3D 모델 생성"
      ops={ops}
      action={
        <GenerateButton
          language={language}
          creditCost={creditCost}
          busy={ops.busy}
          disabled={!reference || ops.busy}
          onClick={() => reference && void ops.start({ kind: 'generate', image: reference.file, topology })}
        />
      }
    >
      <ReferenceImagePicker {...picker} />
      <TopologyField options={GENERATED_TOPOLOGIES} value={topology} disabled={ops.busy} onChange={setTopology} />
    </ThreeDOperationPanel>
  );
}

export function ThreeDRemeshTab({ ops, creditCost }: OperationTabProps) {
  const language = useUiLanguage();
  const text = useUiText();
  const [topology, setTopology] = useState<'triangle' | 'quad'>('quad');
  const [faceLimit, setFaceLimit] = useState(DEFAULT_FACE_LIMIT);
  const { model } = ops;
  const reason = disabledReason('remesh', model);
  const isOff = reason !== null || ops.busy;
  return (
    <ThreeDOperationPanel
      Icon={Shapes}
      title="3D 모델 Remesh"
      reason={reason}
      ops={ops}
      action={
        <GenerateButton
          language={language}
          creditCost={creditCost}
          busy={ops.busy}
          disabled={isOff}
          onClick={() => model && void ops.start({ kind: 'remesh', model, topology, faceLimit })}
        />
      }
    >
      <TopologyField
        options={['triangle', 'quad']}
        value={topology}
        disabled={isOff}
        onChange={(next) => {
          const { min, max } = FACE_LIMIT_RANGES[next];
          setTopology(next);
          setFaceLimit(Math.min(max, Math.max(min, faceLimit)));
        }}
      />
      <FaceLimitField
        label={text('면 수')}
        value={faceLimit}
        {...FACE_LIMIT_RANGES[topology]}
        disabled={isOff}
        onChange={setFaceLimit}
      />
    </ThreeDOperationPanel>
  );
}

export function ThreeDTextureTab({ ops, creditCost }: OperationTabProps) {
  const language = useUiLanguage();
  const text = useUiText();
  const picker = useReferenceImage();
  const [pbr, setPbr] = useState(false);
  const { model } = ops;
  const reason = disabledReason('texture', model);
  const isOff = reason !== null || ops.busy;
  const { reference } = picker;
  return (
    <ThreeDOperationPanel
      Icon={Paintbrush}
      title="Texture 생성"
      reason={reason}
      ops={ops}
      action={
        <GenerateButton
          language={language}
          creditCost={creditCost}
          busy={ops.busy}
          disabled={isOff || !reference}
          onClick={() => model && reference && void ops.start({ kind: 'texture', model, image: reference.file, pbr })}
        />
      }
    >
      <ReferenceImagePicker {...picker} />
      <label className="flex items-center gap-2.5">
        <input type="checkbox" checked={pbr} disabled={isOff} onChange={({ target }) => setPbr(target.checked)} />
        {text('PBR 맵 생성')}
      </label>
    </ThreeDOperationPanel>
  );
}

/** In Korean, as the texts of this workspace's panels are. */
const RIG_TYPE_LABELS: Readonly<Record<string, string>> = {
  biped: '인간형 (2족)',
  quadruped: '4족 보행',
  hexapod: '6족 보행',
  octopod: '8족 보행',
  serpentine: '뱀형',
  aquatic: '수생',
  avian: '조류',
};

interface RigTypeOption {
  type: string;
  versionKey: string;
  displayName: string;
}

/** Each type once, as the first active catalogue has it. */
async function listRigTypeOptions(generation: Pick<ThreeDGeneration, 'listRigCatalogs'>): Promise<RigTypeOption[]> {
  const options = new Map<string, RigTypeOption>();
  for (const { status, versionKey, rigTypes } of await generation.listRigCatalogs()) {
    if (status !== 'active') continue;
    for (const { type, enabled } of rigTypes) {
      const displayName = RIG_TYPE_LABELS[type] ?? type;
      if (enabled && !options.has(type)) options.set(type, { type, versionKey, displayName });
    }
  }
  return [...options.values()];
}

export function ThreeDRigTab({ ops, creditCost }: OperationTabProps) {
  const { threeDGeneration } = useServices();
  const language = useUiLanguage();
  const text = useUiText();
  const [types, setTypes] = useState<readonly RigTypeOption[] | null>(null);
  const [chosen, setChosen] = useState('');
  useEffect(() => {
    let isCurrent = true;
    void listRigTypeOptions(threeDGeneration)
      .catch((error: unknown): RigTypeOption[] => {
        console.warn('Could not load rig catalogs.', error);
        return [];
      })
      .then((options) => {
        if (!isCurrent) return;
        setTypes(options);
        setChosen(options[0]?.type ?? '');
      });
    return () => {
      isCurrent = false;
    };
  }, [threeDGeneration]);
  const rig = types?.find(({ type }) => type === chosen);
  const { model } = ops;
  const reason = disabledReason('rig', model);
  const isOff = reason !== null || ops.busy;
  return (
    <ThreeDOperationPanel
      Icon={Bone}
      title="Auto Rig"
      reason={reason}
      ops={ops}
      action={
        <GenerateButton
          language={language}
          creditCost={creditCost}
          busy={ops.busy}
          disabled={isOff || !rig}
          onClick={() =>
            model && rig && void ops.start({ kind: 'rig', model, versionKey: rig.versionKey, rigType: rig.type })
          }
        />
      }
    >
      <Field label={text('리그 타입')}>
        {types ? (
          <SelectBox
            ariaLabel={text('리그 타입')}
            options={types.map(({ type, displayName }) => ({ value: type, label: text(displayName) }))}
            placeholder={text('리그 타입 선택')}
            value={chosen}
            disabled={isOff || types.length === 0}
            onChange={setChosen}
          />
        ) : (
          <p role="status" className="production-hint flex items-center gap-2">
            <Spinner label="" />
            {text('리그 타입 불러오는 중...')}
          </p>
        )}
      </Field>
      <p className="production-hint">
        {text('리깅된 모델은 리메시할 수 없어요. 리메시가 필요하면 먼저 진행해주세요.')}
      </p>
    </ThreeDOperationPanel>
  );
}
