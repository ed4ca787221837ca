import { Activity } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { DATE_FORMAT_PRESETS, formatDate, useTranslation, useUiLanguage, useUiText } from '../../text';
import { Badge, ContentState, EmptyState, PageHeading, SkeletonList } from '../../ui';
import { pluginDisplayName } from '../library/pluginTexts';
import type { QueueJobStatus } from '../model/queueJob';
import { SetAsideNotice } from '../screens/SetAsideNotice';
import { jobTitle } from './jobList';
import { QueueItem, type QueueItemRecord } from './QueueItem';
import { StatusPluginFilter } from './StatusPluginFilter';
import { type QueueRow, useQueueOverview } from './useQueueOverview';

const ALL = 'all';
/** In the order of the filter. */
const STATUSES: readonly QueueJobStatus[] = [
  'running',
  'queued',
  'succeeded',
  'failed',
  'canceled',
  'result_unconfirmed',
];

const pluginKeyOf = ({ pluginType }: QueueRow) => pluginType ?? 'unknown';

/** What every plugin has done, and is doing, in all projects. */
export function QueueScreen() {
  const { t } = useTranslation();
  const { data, loading, error } = useQueueOverview();
  const toRecord = useQueueItemRecord();
  const [status, setStatus] = useState<string>(ALL);
  const [plugin, setPlugin] = useState<string>(ALL);

  const rows = (data?.items ?? []).map((row) => ({ row, item: toRecord(row) }));
  const running = data?.summary.running ?? 0;
  const plugins = new Map(rows.map(({ row, item }) => [pluginKeyOf(row), item.plugin]));
  const shown = rows.filter(
    ({ row }) => (status === ALL || row.job.status === status) && (plugin === ALL || pluginKeyOf(row) === plugin),
  );

  let content: ReactNode;
  if (!data && loading) content = <SkeletonList kind="rows" count={6} label={t('queue.loading')} />;
  else if (shown.length === 0) {
    const title = t(rows.length > 0 ? 'queue.noMatches' : 'queue.empty');
    content = <EmptyState icon={<Activity />} title={title} description={t('queue.emptyDesc')} />;
  } else {
    content = (
      <QueueList>
        {shown.map(({ row: { job, pluginType }, item }) => (
          <QueueItem
            key={job.id}
            item={item}
            onOpen={
              pluginType === null
                ? undefined
                : () => NavigationStore.getState().openProjectPlugin(job.projectId, pluginType)
            }
          />
        ))}
      </QueueList>
    );
  }

  return (
    // As high as the page, down to the window's edge, so that the list scrolls under its filters.
    <div className="-mb-8 flex min-h-96 flex-1 basis-0 flex-col gap-5">
      <PageHeading
        icon={<Activity />}
        title={t('nav.queue')}
        description={t('queue.activityDescription')}
        badge={running > 0 && <Badge tone="accent">{t('queue.countRunning', { count: running })}</Badge>}
      />
      <StatusPluginFilter
        statuses={[
          { value: ALL, label: t('common.all'), count: rows.length },
          ...STATUSES.map((value) => ({
            value,
            label: t(`queueStatus.${value}`),
            count: data?.summary[value] ?? 0,
          })),
        ]}
        status={status}
        onStatusChange={setStatus}
        statusLabel={t('queue.statusFilterAria')}
        plugins={[...plugins].map(([value, label]) => ({ value, label }))}
        plugin={plugin}
        onPluginChange={setPlugin}
        pluginLabel={t('queue.pluginFilter')}
        allPluginsLabel={t('common.all')}
      />
      <SetAsideNotice list="jobs" />
      {error && <ContentState state="error" layout="inline" message={t('queue.loadError')} />}
      {content}
    </div>
  );
}

function useQueueItemRecord(): (row: QueueRow) => QueueItemRecord {
  const { t } = useTranslation();
  const text = useUiText();
  const language = useUiLanguage();
  return ({ job, projectName, pluginType, pluginName }) => {
    const { status, audit } = job;
    const plugin =
      pluginType === null ? null : { type: pluginType, name: pluginDisplayName(pluginType, pluginName, t) };
    return {
      title: jobTitle(job, plugin),
      plugin: plugin?.name ?? text('Unknown plugin'),
      project: projectName,
      status,
      statusLabel: t(`queueStatus.${status}`),
      changedAt: audit.updatedAt,
      date: formatDate(audit.updatedAt, DATE_FORMAT_PRESETS.dateTime, language),
    };
  };
}

/** Scrolls by itself where its place is too low for it. */
function QueueList({ children }: { children: ReactNode }) {
  return (
    <ul className="flex min-h-0 flex-col gap-2 overflow-y-auto pb-8 overscroll-contain [scrollbar-width:none]">
      {children}
    </ul>
  );
}
