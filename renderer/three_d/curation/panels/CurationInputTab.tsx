import { useState } from 'react';
import { CreditCostLabel } from '../../../plugins/workspace-kit/GenerateButton';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import { useTranslation, useUiText } from '../../../text';
import { Spinner, TextareaField } from '../../../ui';
import { ActionButton } from '../../kit/ActionButton';
import { useConfigLabel } from '../../kit/configLabels';
import { ControlGroup } from '../../kit/controls/ControlRenderer';
import { SegmentedField } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { LabelledSelect } from '../../kit/pieces';
import { ReferenceImagePicker, useReferenceImage } from '../../kit/ReferenceImage';
import { useHandedPicture } from '../../kit/useHandedPicture';
import type { ProductionTabSpec } from '../model/productionConfigs';
import type { CurationWork } from '../session/useCurationSession';
import { assetName } from './assetName';
import { attempt } from './attempt';

interface CurationInputTabProps extends PluginWorkspaceProps {
  tab: ProductionTabSpec<'input'>;
  curation: CurationWork;
}

/** Describes what is wanted, and chooses among what the library offers for it. */
export function CurationInputTab({ tab: { input = {} }, channel, plugin, curation }: CurationInputTabProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const translate = useConfigLabel();
  const picker = useReferenceImage();
  useHandedPicture(channel, picker.setFile);
  const { styleProfiles, complianceProfiles, creationModes, actions = [] } = input;
  const [prompt, setPrompt] = useState('');
  const [styleFamily, setStyleFamily] = useState('PBR');
  const [styleProfile, setStyleProfile] = useState(styleProfiles?.[0] ?? '');
  const [complianceProfile, setComplianceProfile] = useState(complianceProfiles?.[0] ?? '');
  const [creationMode, setCreationMode] = useState(creationModes?.[0] ?? '');
  const { busy, keywords, candidatesBySlot, selections, phase } = curation;

  const { featureCreditCosts, creditCost } = plugin.manifest;
  const cost = featureCreditCosts?.generate_model ?? creditCost?.base ?? input.creditCost;
  const named = (options: readonly string[]) => options.map((value) => ({ value, label: translate(value) }));
  const [mainAction, otherAction] = actions.map((action) => {
    const key = ACTION_TEXTS.get(action);
    return key ? t(key) : action;
  });
  const mainLabel = mainAction ?? t('production.generateCurate');

  const curate = () =>
    attempt(
      curation.curate({
        prompt,
        ...(input.styleFamily && { styleFamily }),
        ...(styleProfiles && { styleProfile }),
        ...(complianceProfiles && { complianceProfile }),
        ...(creationModes && { creationMode }),
        hasReference: picker.reference !== null,
      }),
    );

  return (
    <LeftPanelBody
      action={
        <>
          <ActionButton title={mainLabel} aria-label={mainLabel} disabled={busy} onClick={curate}>
            <CreditCostLabel creditCost={cost}>{unbroken(mainLabel)}</CreditCostLabel>
          </ActionButton>
          {otherAction && (
            <ActionButton variant="subtle" disabled={busy} onClick={() => attempt(curation.loadDefaultCharacter())}>
              {unbroken(otherAction)}
            </ActionButton>
          )}
        </>
      }
    >
      <div className="production-field">
        <div className="production-between">
          <span className="production-field__label">{t('production.workflow')}</span>
          {busy && (
            <span role="status" className="flex items-center gap-2 text-caption text-muted">
              <Spinner label="" />
              {t('common.working')}
            </span>
          )}
        </div>
        {keywords.length > 0 && (
          <p className="production-hint">{t('production.keywords', { list: keywords.join(', ') })}</p>
        )}
      </div>
      {input.reference && <ReferenceImagePicker {...picker} />}
      {input.prompt && (
        <TextareaField
          flat
          rows={4}
          label={t('production.prompt')}
          placeholder={t('production.promptPlaceholderCharacter')}
          hint={input.promptHelp && translate(input.promptHelp)}
          value={prompt}
          onChange={({ target }) => setPrompt(target.value)}
        />
      )}
      {input.styleFamily && (
        <SegmentedField
          label={t('production.styleFamily')}
          options={named(['PBR', 'ANI', 'STL'])}
          value={styleFamily}
          onChange={setStyleFamily}
        />
      )}
      {styleProfiles && (
        <LabelledSelect
          label={t('production.styleProfile')}
          options={styleProfiles}
          value={styleProfile}
          onChange={setStyleProfile}
        />
      )}
      {complianceProfiles && (
        <LabelledSelect
          label={t('production.complianceProfile')}
          options={complianceProfiles}
          value={complianceProfile}
          onChange={setComplianceProfile}
        />
      )}
      {creationModes && (
        <SegmentedField
          label={t('production.creationMode')}
          options={named(creationModes)}
          value={creationMode}
          onChange={setCreationMode}
        />
      )}
      {input.generationGroups?.map((group) => (
        <ControlGroup key={group.title} group={group} />
      ))}
      {input.helpers && (
        <ul className="curation-helpers">
          {input.helpers.map((helper) => (
            <li key={helper}>{helper}</li>
          ))}
        </ul>
      )}
      {candidatesBySlot.size > 0 && (
        <div className="production-field">
          <span className="production-field__label">{t('production.candidates')}</span>
          {[...candidatesBySlot].map(([slot, assetIds]) => (
            <fieldset key={slot} className="grid gap-1.5" disabled={busy}>
              <legend className="mb-1.5 text-caption text-muted">{slot}</legend>
              <div className="production-pills">
                {assetIds.map((assetId) => (
                  <button
                    key={assetId}
                    type="button"
                    aria-pressed={selections[slot] === assetId}
                    onClick={() => attempt(curation.select(slot, assetId))}
                  >
                    {assetName(assetId)}
                  </button>
                ))}
              </div>
            </fieldset>
          ))}
          {phase === 'candidates_ready' && (
            <ActionButton
              className="mt-1"
              disabled={busy}
              onClick={() => attempt(curation.assembleCharacter(selections))}
            >
              {text('Assemble base character')}
            </ActionButton>
          )}
        </div>
      )}
    </LeftPanelBody>
  );
}

/** No line begins with a slash. */
const unbroken = (label: string) => label.replaceAll(' /', '\u00a0/');

/** Actions that have a text of their own; others are shown as the configuration writes them. */
const ACTION_TEXTS: ReadonlyMap<string, string> = new Map([
  ['Generate', 'media.generate'],
  ['Generate / Curate Candidate', 'production.generateCurate'],
  ['Load Default Character / Manual Build', 'production.loadDefaultCharacter'],
]);
