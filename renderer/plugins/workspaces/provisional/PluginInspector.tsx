/*
 * Shows what is known of a plugin in three cards: its facts, the outputs it declares and the
 * export adapters it supports. The facts come mostly from the project context, the outputs and
 * adapters from the plugin's manifest. It only renders its props, so it keeps no state and changes
 * nothing.
 */
import { localPluginName } from '../../../projects/library/pluginTexts';
import type { PluginDefinition } from '../../../projects/model/pluginDefinition';
import {
  categoryLabel,
  channelStatusLabel,
  exportAdapterLabel,
  inputModeLabel,
  outputKindLabel,
  useTranslation,
} from '../../../text';
import { Badge } from '../../../ui';
import type { PluginWorkspaceProps } from '../projectPluginContext';
import { InspectorRow, WorkspaceSectionCard } from './pieces';

/** What the plugin is, what it will give, and how that can leave the project. */
export function PluginInspector({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  // The two legacy fields come from an older work channel. Without one they are undefined and
  // their rows are left out. An empty selection is still an array, so its row stays and shows 0.
  const { category, inputMode, legacyStatus, legacySelectedArtifactIds } = channel;
  return (
    <>
      <WorkspaceSectionCard title={t('workspace.inspector')}>
        <InspectorRow label={t('workspace.category')} value={categoryLabel(category)} />
        <InspectorRow label={t('workspace.plugin')} value={localPluginName(plugin, t)} />
        <InspectorRow label={t('workspace.inputMode')} value={inputModeLabel(inputMode)} />
        {legacyStatus && <InspectorRow label={t('workspace.status')} value={channelStatusLabel(legacyStatus)} />}
        {legacySelectedArtifactIds && (
          <InspectorRow label={t('workspace.keptOutputs')} value={legacySelectedArtifactIds.length} />
        )}
      </WorkspaceSectionCard>
      <ProvisionalOutputsCard plugin={plugin} />
      <WorkspaceSectionCard title={t('workspace.exportSupport')}>
        <div className="flex flex-wrap gap-1.5">
          {plugin.manifest.supportedExportAdapters.map((adapter) => (
            <Badge key={adapter} tone="info">
              {exportAdapterLabel(adapter)}
            </Badge>
          ))}
        </div>
        <p className="text-caption text-subtle">{t('workspace.exportProvisional')}</p>
      </WorkspaceSectionCard>
    </>
  );
}

/**
 * Draws declared fields, not results: each gets a dashed box with its kind, whether it is
 * required, and a note that it awaits a run. A field that can give several outputs has ×N after
 * its label.
 */
function ProvisionalOutputsCard({ plugin }: { plugin: PluginDefinition }) {
  const { t } = useTranslation();
  const { fields } = plugin.manifest.provisionalOutputSchema;
  return (
    <WorkspaceSectionCard title={t('workspace.outputsProvisional')}>
      {fields.length === 0 && <p className="text-caption text-subtle">{t('workspace.noOutputs')}</p>}
      {fields.map(({ key, label, kind, required, multiple }) => {
        // Used twice: the first two characters in capitals fill the square tile, and the whole
        // label opens the line of facts. A kind labelled "Image" would give the tile "IM".
        const kindLabel = outputKindLabel(kind);
        const facts = [
          kindLabel,
          t(required ? 'workspace.required' : 'workspace.optional'),
          t('workspace.awaitingRun'),
        ];
        return (
          <div key={key} className="flex items-center gap-3 rounded-lg border border-dashed border-line p-2">
            <span
              aria-hidden
              className="grid size-9 flex-none place-items-center rounded-lg bg-surface-muted font-bold"
            >
              {kindLabel.slice(0, 2).toUpperCase()}
            </span>
            <span className="min-w-0">
              <span className="block truncate font-semibold">{label + (multiple ? ' ×N' : '')}</span>
              <span className="block text-caption text-subtle">{facts.join(' · ')}</span>
            </span>
          </div>
        );
      })}
    </WorkspaceSectionCard>
  );
}
