import { Info } from 'lucide-react';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import { DATE_FORMAT_PRESETS, formatDate, formatQuantity, useUiLanguage, useUiText } from '../../../text';
import { Field } from '../../kit/Field';
import { isRiggedContent, sortedAnimations } from '../model/modelRules';
import type { ThreeDOps } from '../state/useThreeDOps';

export function ThreeDInformationTab({ model }: Pick<ThreeDOps, 'model'>) {
  const text = useUiText();
  const language = useUiLanguage();
  if (!model?.content) return <p className="production-hint p-4">{text('3D 모델을 선택해 주세요.')}</p>;

  const { source_images, reference_images, topology, rig_type, version_key } = model.content;
  const hasBoth = hasAnyImage(source_images) && hasAnyImage(reference_images);
  const { createdAt } = model.entry;
  const isDated = !Number.isNaN(Date.parse(createdAt));
  const animations = sortedAnimations(model.content).filter(({ animation }) => animation.status === 'completed');
  return (
    <section className="production-panel">
      <div className="production-panel__body">
        <h2 className="production-panel__title break-all">
          <Info aria-hidden />
          {`quorvel-${model.messageId}-3d`}
        </h2>
        <ReferenceImageGroup title={text(hasBoth ? '소스 이미지' : '참조 이미지')} group={source_images} />
        <ReferenceImageGroup title={text('참조 이미지')} group={reference_images} />
        <Field label={text('생성 일자')}>
          <span>{isDated ? formatDate(createdAt, DATE_FORMAT_PRESETS.date, language) : '-'}</span>
        </Field>
        <Field label={text('작업물 정보')}>
          {topology && (
            <span>
              {text('[토폴로지 타입]:')} {topology}
            </span>
          )}
          {isRiggedContent(model.content) && (
            <>
              <span>
                {text('[리그 타입]:')} {rig_type || '-'}
              </span>
              <span>
                {text('[리그 버전]:')} {version_key || '-'}
              </span>
              <span>
                {text('[애니메이션]:')} {formatQuantity(animations.length, 'item', language)}
              </span>
            </>
          )}
        </Field>
      </div>
    </section>
  );
}

type ThreeDImageGroup = ThreeDHistoryContent['source_images'];
const hasAnyImage = (group: ThreeDImageGroup): group is NonNullable<ThreeDImageGroup> =>
  Object.values(group?.images ?? {}).some(Boolean);

function ReferenceImageGroup({ title, group }: { title: string; group: ThreeDImageGroup }) {
  if (!hasAnyImage(group)) return null;
  const views = group.type === 'multiview' ? ['front', 'left', 'right', 'back'] : ['single'];
  return (
    <Field label={title}>
      <div className="maker-views">
        {views.map((view) => {
          const url = group.images[view];
          return url ? (
            <img key={view} src={url} alt={`${title} (${view})`} loading="lazy" />
          ) : (
            <span key={view}>{view}</span>
          );
        })}
      </div>
    </Field>
  );
}
