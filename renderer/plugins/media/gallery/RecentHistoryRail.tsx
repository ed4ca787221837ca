import { useRef } from 'react';
import { localPluginName, pluginDisplayName } from '../../../projects/library/pluginTexts';
import { useTranslation, useUiLanguage, useUiText } from '../../../text';
import { classNames, Image, Skeleton, SkeletonStatus, sharedAssetPaths, useRovingFocus } from '../../../ui';
import type { CategoryHistoryItem } from '../../history/historyEntries';
import { previewOutput, useOutputSources, useReferenceImageSources } from '../../history/outputSources';
import { carryHistoryItem } from '../input/MediaInputPanel';
import { Thumbnail } from '../pictures/Thumbnail';
import { HistoryCard } from '../views/HistoryCard';

const SHOWN = 5;

/** What can become a reference of something else. */
export function firstImageOutput({ entry }: CategoryHistoryItem) {
  return entry.outputs.find(({ kind }) => kind === 'image' || kind === 'spritesheet');
}

interface RecentHistoryRailProps {
  entries: readonly CategoryHistoryItem[];
  loading?: boolean;
  /** Why there may be more than is shown. */
  loadError?: string;
  onOpen(item: CategoryHistoryItem): void;
}

/** The latest results; their pictures can be dragged onto the reference slots. */
export function RecentHistoryRail({ entries, loading = false, loadError, onOpen }: RecentHistoryRailProps) {
  const text = useUiText();
  const rail = useRef<HTMLElement>(null);
  const roving = useRovingFocus(rail, { orientation: 'both' });
  return (
    <aside ref={rail} {...roving} aria-label={text('Category history')} className="quorvel-recent">
      <h2>{text('Recent history')}</h2>
      {entries.length === 0 && loading && (
        <SkeletonStatus label={text('Loading category history')}>
          <Skeleton className="quorvel-recent__loading" />
        </SkeletonStatus>
      )}
      {entries.length === 0 && !loading && <p>{loadError ?? text('This category has no results yet.')}</p>}
      {entries.slice(0, SHOWN).map((item) => (
        <RecentCard key={`${item.channel.pluginType}:${item.entry.id}`} item={item} onOpen={onOpen} />
      ))}
    </aside>
  );
}

function RecentCard({ item, onOpen }: { item: CategoryHistoryItem; onOpen(item: CategoryHistoryItem): void }) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const { entry, plugin, pluginTitle, channel } = item;
  const output = firstImageOutput(item);
  // A sheet of frames says little at this size.
  const shown = output?.kind === 'spritesheet' ? previewOutput(entry) : output;
  const [reference] = entry.inputs.references ?? [];
  const sources = useOutputSources(shown ? [shown] : []);
  const references = useReferenceImageSources(reference ? [reference.localPath] : []);
  const source = shown ? sources.get(shown.id) : reference && references.get(reference.localPath);
  const isSprite = shown?.kind === 'spritesheet';
  // Figures and icons would be cut in half.
  const isWhole = channel.pluginType === 'image.turnaround_sheet' || channel.category === 'ui_icon';
  const isUnfinished = entry.status !== undefined && entry.status !== 'completed';

  const showPicture = () => {
    if (source) {
      return (
        <Thumbnail
          src={source}
          alt=""
          animated={shown?.animated}
          showsWait
          draggable={false}
          className={classNames((isSprite || isWhole) && 'object-contain', isSprite && 'p-2')}
        />
      );
    }
    if (channel.category !== 'sound') return undefined;
    return <Image src={sharedAssetPaths.soundPlaceholder} alt="" fill sizes="240px" className="object-cover" />;
  };

  return (
    <HistoryCard
      title={pluginDisplayName(channel.pluginType, plugin ? localPluginName(plugin, t) : pluginTitle, t)}
      createdAt={entry.createdAt}
      prompt={entry.inputs.prompt}
      language={language}
      image={showPicture()}
      saved={entry.savedLocally ?? false}
      savedLabel={t('production.savedLocally')}
      status={entry.status}
      disabled={isUnfinished && entry.status !== 'asking'}
      draggable={output !== undefined}
      onDragStart={(event) => carryHistoryItem(event, item.key)}
      onClick={() => onOpen(item)}
    />
  );
}
