import { useState } from 'react';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import type { CurationPhase } from '../../../projects/model/curationSession';
import { outputKindLabel, useTranslation } from '../../../text';
import { Badge, type BadgeProps } from '../../../ui';
import { ActionButton } from '../../kit/ActionButton';
import { ControlRenderer } from '../../kit/controls/ControlRenderer';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { LabelledSelect, ReadinessList } from '../../kit/pieces';
import { SaveModelDialog } from '../../kit/SaveModelDialog';
import { getProductionConfig, type ProductionTabSpec } from '../model/productionConfigs';
import type { CurationWork } from '../session/useCurationSession';
import { attempt } from './attempt';

const PHASES: Record<CurationPhase, { text: string; tone: BadgeProps['tone'] }> = {
  empty: { text: 'production.phaseEmpty', tone: 'warning' },
  input_provided: { text: 'production.phaseInputProvided', tone: 'info' },
  extracting: { text: 'production.phaseExtracting', tone: 'info' },
  searching: { text: 'production.phaseSearching', tone: 'info' },
  candidates_ready: { text: 'production.phaseCandidatesReady', tone: 'info' },
  assembled: { text: 'production.phaseAssembled', tone: 'info' },
  customizing: { text: 'production.phaseCustomizing', tone: 'info' },
  ready_for_export: { text: 'production.phaseReadyForExport', tone: 'success' },
  exported: { text: 'production.phaseExported', tone: 'success' },
};

interface ExportTabProps extends PluginWorkspaceProps {
  tab: ProductionTabSpec<'export'>;
  curation: CurationWork;
}

/** What the curated model is exported as, and whether it is ready for it. */
export function ExportTab({ tab, channel, plugin, curation }: ExportTabProps) {
  const { t } = useTranslation();
  const { targets, formats, textureResolutions, lods, presets, animation, readiness = [] } = tab.export ?? {};
  const [target, setTarget] = useState(targets?.[0] ?? 'Unity');
  const [preset, setPreset] = useState(presets?.[0] ?? 'Default');
  const [saving, setSaving] = useState(false);
  const { phase, busy } = curation;
  const isReady = phase === 'ready_for_export' || phase === 'exported';
  const outputs = plugin.manifest.provisionalOutputSchema.fields.map(({ label, kind, required }) => ({
    label: `${label} (${outputKindLabel(kind)})`,
    state: required ? ('pending' as const) : ('ok' as const),
  }));

  return (
    <LeftPanelBody>
      <div className="production-between">
        <span className="production-field__label">{t('production.workflow')}</span>
        <Badge tone={PHASES[phase].tone}>{t(PHASES[phase].text)}</Badge>
      </div>
      <Field label={t('production.exportOptions')}>
        <div className="curation-choices">
          {targets && (
            <LabelledSelect
              label={t('production.targetEngine')}
              options={targets}
              value={target}
              onChange={setTarget}
            />
          )}
          {formats && <ControlRenderer spec={{ kind: 'select', label: 'production.format', options: formats }} />}
          {textureResolutions && (
            <ControlRenderer
              spec={{ kind: 'select', label: 'production.textureResolution', options: textureResolutions }}
            />
          )}
          {lods && <ControlRenderer spec={{ kind: 'select', label: 'production.lod', options: lods }} />}
          {presets && (
            <LabelledSelect
              label={t('production.exportPreset')}
              options={presets}
              value={preset}
              onChange={setPreset}
            />
          )}
        </div>
        {animation && (
          <>
            <ControlRenderer spec={{ kind: 'toggle', label: 'production.includeAppliedAnimation' }} />
            <p className="production-hint">{t('production.includeAnimHint')}</p>
          </>
        )}
      </Field>
      <Field label={t('production.readiness')}>
        <ReadinessList items={[...readiness, ...outputs]} />
      </Field>
      <div className="curation-steps">
        <ActionButton
          variant="subtle"
          disabled={busy || isReady}
          onClick={() => attempt(curation.markReadyForExport())}
        >
          {t('production.markReadyForExport')}
        </ActionButton>
        <ActionButton variant="subtle" disabled={saving} onClick={() => setSaving(true)}>
          {t('production.saveModel')}
        </ActionButton>
        <ActionButton disabled={busy || !isReady} onClick={() => attempt(curation.exportTo(target, preset))}>
          {t('production.sendToExports')}
        </ActionButton>
      </div>
      <Field label={t('production.exportPackage')}>
        <div className="production-box" data-empty>
          {t('production.exportPackagePreview')}
          <small>{t('production.noRealExport')}</small>
        </div>
        <p className="production-hint">{t('production.curationSaveHint')}</p>
      </Field>
      {saving && (
        <SaveModelDialog
          channel={channel}
          plugin={plugin}
          title={t('production.saveCuratedModel')}
          fileName="model.fbx"
          formats={formats ?? ['FBX', 'GLB']}
          label={t('production.curatedModelFbx')}
          findSource={async () => ({ sourceUrl: getProductionConfig(channel.pluginType).modelUrl ?? '' })}
          onClose={() => setSaving(false)}
        />
      )}
    </LeftPanelBody>
  );
}
