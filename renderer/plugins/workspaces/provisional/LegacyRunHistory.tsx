/*
 * Lists the run records that a plugin context carries over from an older work channel. They are
 * sorted by start time, numbered and drawn with a coloured status badge; without records an empty
 * state takes their place.
 */
import { History } from 'lucide-react';
import type { RunRecord } from '../../../projects/model/workChannel';
import { formatShortDate, useTranslation } from '../../../text';
import { Badge, type BadgeTone, EmptyState } from '../../../ui';
import type { ProjectPluginContext } from '../projectPluginContext';
import { WorkspaceSectionCard } from './pieces';

/**
 * Keyed by the status type, so a status added there fails type checking until it has a tone here.
 */
const RUN_TONES: Record<RunRecord['status'], BadgeTone> = {
  completed: 'success',
  running: 'info',
  failed: 'danger',
  pending: 'warning',
};

/** The legacy runs of the plugin's work channel, the newest first. */
export function LegacyRunHistory({ channel }: { channel: ProjectPluginContext }) {
  const { t } = useTranslation();
  // `toSorted` copies, so the records in the context keep their order. Of three runs the newest
  // has index 0 and is numbered 3 - 0 = 3, the oldest 1.
  const runs = (channel.legacyRunRecords ?? []).toSorted((a, b) => Date.parse(b.startedAt) - Date.parse(a.startedAt));
  return (
    <WorkspaceSectionCard title={t('workspace.runHistory')}>
      {runs.length === 0 && (
        <EmptyState icon={<History />} title={t('workspace.noRuns')} description={t('workspace.noRunsDesc')} />
      )}
      {runs.map(({ id, status, startedAt, producedArtifactIds }, index) => (
        <div key={id} className="flex items-center justify-between gap-4">
          <span>
            <b>{t('workspace.runNumber', { n: runs.length - index })}</b>
            <span className="block text-caption text-subtle">
              {t('workspace.startedMeta', { date: formatShortDate(startedAt), count: producedArtifactIds.length })}
            </span>
          </span>
          <Badge tone={RUN_TONES[status]}>{status}</Badge>
        </div>
      ))}
    </WorkspaceSectionCard>
  );
}
