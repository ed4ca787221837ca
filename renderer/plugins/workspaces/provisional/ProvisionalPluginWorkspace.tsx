/*
 * Lays out a workspace that only displays: a header, three columns for the inputs, a centre piece
 * and the inspector, and the run history below. `DocumentWorkspace` and `CodeWorkspace` share this
 * frame and differ in the centre they hand in. Data flows one way, from the props into the cards,
 * and the run and queue buttons are disabled, so nothing here starts work or changes the context.
 */
import './provisional.css';
import { History } from 'lucide-react';
import type { ReactNode } from 'react';
import { localPluginName } from '../../../projects/library/pluginTexts';
import type { RunRecord } from '../../../projects/model/workChannel';
import { categoryLabel, formatShortDate, inputModeDescription, inputModeLabel, useTranslation } from '../../../text';
import { Badge, type BadgeTone, Button, categoryGradient, EmptyState, PluginIcon } from '../../../ui';
import type { PluginWorkspaceProps, ProjectPluginContext } from '../projectPluginContext';
import { PluginInspector } from './PluginInspector';
import { CodePreviewPlaceholder, DocumentPlaceholder, InputModePlaceholder, WorkspaceSectionCard } from './pieces';

interface ProvisionalPluginWorkspaceProps extends PluginWorkspaceProps {
  /**
   * The part that varies between the layouts. It gets no props from the frame, so a centre that
   * needs the plugin must be given it by the caller.
   */
  center: ReactNode;
}

/** Shows everything that is known of a plugin whose runs the application can't start yet. */
function ProvisionalPluginWorkspace({ channel, plugin, center }: ProvisionalPluginWorkspaceProps) {
  return (
    <div className="quorvel-provisional">
      <div className="flex flex-col gap-4">
        <ProjectPluginHeader channel={channel} plugin={plugin} />
        <div className="quorvel-provisional__columns">
          <div>
            <PluginInputsCard channel={channel} />
          </div>
          <div>{center}</div>
          <div>
            <PluginInspector channel={channel} plugin={plugin} />
          </div>
        </div>
        <LegacyRunHistory channel={channel} />
      </div>
    </div>
  );
}

/**
 * Takes exactly `PluginWorkspaceProps`, as the entries of `WorkspaceLayouts` must.
 */
export function DocumentWorkspace(props: PluginWorkspaceProps) {
  return <ProvisionalPluginWorkspace {...props} center={<DocumentPlaceholder />} />;
}

export function CodeWorkspace(props: PluginWorkspaceProps) {
  return <ProvisionalPluginWorkspace {...props} center={<CodePreviewPlaceholder />} />;
}

/**
 * The heading shows the context's name, which is that of the older channel where there is one,
 * while the badge shows the plugin's own name. The two can therefore differ.
 */
function ProjectPluginHeader({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  const { pluginType, category, name, inputMode, legacyStatus } = channel;
  // The background has two layers: black, from 45% at the top to 70% at the bottom, lies over the
  // category's gradient and darkens it behind the text.
  return (
    <header
      className="flex flex-wrap items-center gap-4 rounded-2xl p-5"
      style={{ background: `linear-gradient(rgb(0 0 0 / 45%), rgb(0 0 0 / 70%)), ${categoryGradient(category)}` }}
    >
      <PluginIcon pluginType={pluginType} category={category} src={plugin.iconUrl} size={52} />
      <div className="min-w-0 flex-1">
        <div className="mb-1 flex flex-wrap gap-1.5">
          <Badge tone="accent">{categoryLabel(category)}</Badge>
          <Badge>{localPluginName(plugin, t)}</Badge>
          {legacyStatus && <Badge>{legacyStatus}</Badge>}
        </div>
        <h2 className="truncate">{name}</h2>
        <p className="text-caption text-muted">
          {t('workspace.inputLine', { mode: inputModeLabel(inputMode), pluginType })}
        </p>
      </div>
      <Button disabled title={t('workspace.runDisabledTitle')}>
        {t('workspace.run')}
      </Button>
    </header>
  );
}

/**
 * The input mode alone decides what this card shows: the badge, the description and the
 * placeholder all follow from it.
 */
function PluginInputsCard({ channel: { inputMode } }: { channel: ProjectPluginContext }) {
  const { t } = useTranslation();
  return (
    <WorkspaceSectionCard
      title={t('workspace.inputs')}
      action={<Badge tone="accent">{inputModeLabel(inputMode)}</Badge>}
    >
      <p className="text-caption text-subtle">{inputModeDescription(inputMode)}</p>
      <InputModePlaceholder mode={inputMode} />
      <Button variant="subtle" className="w-full" disabled title={t('workspace.runDisabledTitle')}>
        {t('workspace.addToQueue')}
      </Button>
    </WorkspaceSectionCard>
  );
}

/**
 * The `Record` must name every status of the model, so a new one fails type checking until it gets
 * a tone.
 */
const RUN_TONES: Record<RunRecord['status'], BadgeTone> = {
  completed: 'success',
  running: 'info',
  failed: 'danger',
  pending: 'warning',
};

/** The legacy runs of the plugin's work channel, the newest first. */
function LegacyRunHistory({ channel }: { channel: ProjectPluginContext }) {
  const { t } = useTranslation();
  // A context without an older channel has no records and falls back to an empty list. Runs
  // started on days 1, 3 and 2 come out as 3, 2, 1 and are numbered 3, 2, 1. Since the numbers
  // count from the oldest, a later run leaves the earlier numbers as they are.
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
