import { Bone, ChevronDown, CircleAlert, Coins, PersonStanding, RotateCw } from 'lucide-react';
import { type ReactNode, type Ref, useEffect, useRef, useState } from 'react';
import { useServices } from '../../../core/services';
import type { AnimationPresetCatalog } from '../../../plugins/threeD/threeDRecords';
import { useUiText } from '../../../text';
import { failureText, IconButton, Spinner } from '../../../ui';
import { lastIdentifierSegment, sortedAnimations } from '../model/modelRules';
import { disabledReason, type ThreeDModel } from '../model/threeDModel';
import type { ThreeDOps } from '../state/useThreeDOps';
import { ThreeDOperationPanel } from './ThreeDOperationPanel';

interface FoldProps {
  title: ReactNode;
  caption?: string;
  count: number;
  summaryRef?: Ref<HTMLElement>;
  children: ReactNode;
}

/** A list that opens and closes. */
export function Fold({ title, caption, count, summaryRef, children }: FoldProps) {
  return (
    <details className="maker-fold">
      <summary ref={summaryRef}>
        <span className="min-w-0 flex-1">
          {caption && <span className="block text-caption text-subtle">{caption}</span>}
          <span className="block truncate font-semibold">{title}</span>
        </span>
        <span className="text-muted tabular-nums">{count}</span>
        <ChevronDown aria-hidden />
      </summary>
      {children}
    </details>
  );
}

/** The animations that the rig of a message can take. They change as animations are made. */
export function useAnimationPresets(model: ThreeDModel | null, enabled: boolean) {
  const { threeDGeneration } = useServices();
  const messageId = model?.messageId ?? 0;
  const [known, setKnown] = useState<{ messageId: number; catalog: AnimationPresetCatalog | null; error?: string }>();
  const animations = JSON.stringify(model?.content?.animations ?? {});
  const isWanted = enabled && messageId > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new animation may change what is offered.
  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    threeDGeneration.listAnimationPresets(messageId).then(
      (catalog) => {
        if (isCurrent) setKnown({ messageId, catalog });
      },
      (error: unknown) => {
        console.warn('Could not load animation presets.', error);
        const message = failureText(error, 'Could not load animation presets.');
        if (isCurrent) setKnown({ messageId, catalog: null, error: message });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [threeDGeneration, isWanted, messageId, animations]);
  const current = isWanted && known?.messageId === messageId ? known : undefined;
  const names = new Map(
    current?.catalog?.categories.flatMap(({ presets }) =>
      presets.map(({ identifier, displayName }) => [identifier, displayName] as const),
    ),
  );
  return {
    catalog: current?.catalog ?? null,
    error: current?.error,
    loading: isWanted && !current,
    nameOf: (identifier: string) => names.get(identifier) ?? lastIdentifierSegment(identifier),
  };
}

export function ThreeDAnimationTab({ ops, creditCost }: { ops: ThreeDOps; creditCost?: number }) {
  const text = useUiText();
  const { model, selectedAnimationId, busy } = ops;
  const reason = disabledReason('animation', model);
  const { catalog, error, loading, nameOf } = useAnimationPresets(model, reason === null);
  const [requested, setRequested] = useState<readonly string[]>([]);
  const animations = sortedAnimations(model?.content);
  const generated = new Set(animations.map(({ identifier }) => identifier));
  const awaited = model ? ops.work.awaitedAnimations(model) : [];
  const pending = [...new Set([...requested, ...awaited])].filter((identifier) => !generated.has(identifier));
  const isOff = reason !== null;
  const generatedList = useRef<HTMLElement>(null);

  const retarget = async (identifier: string) => {
    if (!model) return;
    // The button that was pressed goes away; what it has begun stands in this list.
    generatedList.current?.focus({ preventScroll: true });
    setRequested((list) => [...list.filter((each) => each !== identifier), identifier]);
    const isMade = await ops.start({ kind: 'animation', model, identifier });
    if (!isMade) setRequested((list) => list.filter((each) => each !== identifier));
  };
  const choice = (id: string | null, Icon: typeof Bone, name: string) => (
    <li key={id ?? ''}>
      <button
        type="button"
        className="maker-row"
        aria-pressed={selectedAnimationId === id}
        disabled={isOff}
        onClick={() => ops.selectAnimation(id)}
      >
        <Icon aria-hidden />
        <span className="truncate">{name}</span>
      </button>
    </li>
  );
  const running = (identifier: string) => (
    <li key={identifier} className="maker-row">
      <Spinner label="" />
      {nameOf(identifier)} {text('생성 중…')}
    </li>
  );
  const offered = (catalog?.categories ?? []).flatMap(({ category, presets }) => {
    const free = presets.filter(({ identifier }) => !generated.has(identifier) && !pending.includes(identifier));
    return free.length > 0 ? [{ category, presets: free }] : [];
  });

  return (
    <ThreeDOperationPanel Icon={PersonStanding} title="애니메이션" reason={reason} ops={ops}>
      {error && (
        <p role="alert" className="production-hint text-danger">
          {error}
        </p>
      )}
      <Fold
        summaryRef={generatedList}
        caption={text('생성된 애니메이션')}
        title={selectedAnimationId === null ? text('리깅 원본') : nameOf(selectedAnimationId)}
        count={animations.length + pending.length}
      >
        <ul>
          {choice(null, Bone, text('리깅 원본'))}
          {animations.map(({ identifier, animation: { status } }) => {
            if (status === 'completed') return choice(identifier, PersonStanding, nameOf(identifier));
            if (status !== 'failed') return running(identifier);
            return (
              <li key={identifier} className="maker-row text-danger">
                <CircleAlert aria-hidden />
                <span className="flex-1 truncate">
                  {nameOf(identifier)} {text('실패')}
                </span>
                <IconButton
                  size="sm"
                  label={text(`${nameOf(identifier)} 다시 생성`)}
                  icon={<RotateCw aria-hidden />}
                  disabled={isOff || busy}
                  onClick={() => void retarget(identifier)}
                />
              </li>
            );
          })}
          {pending.map(running)}
        </ul>
        {animations.length + pending.length === 0 && (
          <p className="production-hint px-2 pb-2">{text('아직 생성된 애니메이션이 없어요.')}</p>
        )}
      </Fold>
      <div>
        <h3 className="font-semibold text-label">{text('프리셋 추가')}</h3>
        <p className="production-hint mt-1">{text('카테고리를 열어 애니메이션을 선택하세요.')}</p>
        <p className="production-hint mt-1 flex items-center gap-1">
          {text('애니메이션 1개당 -')} {creditCost ?? 0} <Coins aria-hidden className="size-3.5" />
        </p>
      </div>
      {loading && (
        <p role="status" className="production-hint flex items-center gap-2">
          <Spinner label="" />
          {text('프리셋 불러오는 중...')}
        </p>
      )}
      {offered.map(({ category, presets }) => (
        <Fold key={category} title={category} count={presets.length}>
          <ul>
            {presets.map(({ identifier, displayName }) => (
              <li key={identifier}>
                <button
                  type="button"
                  className="maker-row"
                  disabled={isOff || busy}
                  onClick={() => void retarget(identifier)}
                >
                  <span className="truncate">{displayName}</span>
                </button>
              </li>
            ))}
          </ul>
        </Fold>
      ))}
    </ThreeDOperationPanel>
  );
}
