import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { DATE_FORMAT_PRESETS, formatDate, useTranslation, useUiLanguage } from '../../../text';
import { sharedAssetPaths } from '../../../ui';
import { useOutputSources, useReferenceImageSources } from '../../history/outputSources';
import { dropdownOptionLabel, translateMediaLabel } from '../../inputs/inputValues';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { GeneratedSoundCode } from '../../markdown/GeneratedSoundCode';
import { OutputPlaceholder } from '../pictures/OutputPlaceholder';
import { MediaResultView } from '../views/MediaResultView';
import { SidePanel } from '../views/SidePanel';
import { OutputActions, type OutputActionsProps } from './OutputActions';

interface HistoryEntryDetailProps
  extends Pick<OutputActionsProps, 'context' | 'onReuse' | 'onUseIn' | 'onToast' | 'onSaved'> {
  entry: MediaHistoryEntry;
  config: MediaInputConfig;
  onClose(): void;
}

/** One result of the history: how it looks, what it was made from, what can be done with it. */
export function HistoryEntryDetail({ entry, config, onClose, ...actions }: HistoryEntryDetailProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const { outputs, inputs, createdAt } = entry;
  const { outputKind } = config;
  const isSprite = outputKind === 'spritesheet';
  const isSound = outputKind === 'audio' || outputKind === 'sound_code';

  const sources = useOutputSources(outputs);
  const references = inputs.references ?? [];
  const referenceSources = useReferenceImageSources(references.map(({ localPath }) => localPath));
  const [primary] = outputs;
  const primarySrc = primary && sources.get(primary.id);
  const [cover] = references;
  const coverSrc = (cover && referenceSources.get(cover.localPath)) ?? sharedAssetPaths.soundPlaceholder;
  const animatedFirst = outputs.toSorted((a, b) => Number(b.animated ?? false) - Number(a.animated ?? false));

  return (
    <SidePanel
      header={formatDate(createdAt, DATE_FORMAT_PRESETS.date, language)}
      onClose={onClose}
      closeLabel={t('media.close')}
    >
      <MediaResultView
        language={language}
        outputs={(isSprite ? animatedFirst : outputs.slice(0, 1)).map((output) => ({
          id: output.id,
          kind: outputKind,
          src: sources.get(output.id),
          name: output.label ?? output.name,
          coverSrc: isSound ? coverSrc : undefined,
          mock: output.isMock,
          code: output.code,
          caption: isSprite ? (output.label ?? output.name) : undefined,
          placeholder: <OutputPlaceholder output={output} />,
        }))}
        prompt={inputs.prompt}
        options={optionsOf(entry, config, language)}
        chips={config.curation.flatMap(({ id }) => inputs.curation[id] ?? [])}
        references={references.map(({ name, localPath }) => ({ name, src: referenceSources.get(localPath) }))}
        missingReferenceCount={inputs.referenceCount}
        renderCode={(code) => <GeneratedSoundCode code={code} onError={actions.onToast} />}
        actions={
          <OutputActions
            {...actions}
            entry={entry}
            primary={primary}
            spriteOutput={outputs.find(({ animated }) => animated)}
            primarySrc={primarySrc}
            showCopy={!isSound}
          />
        }
      />
    </SidePanel>
  );
}

/** What the service has noted about the result, else the options that were chosen here. */
function optionsOf({ inputs }: MediaHistoryEntry, { dropdowns }: MediaInputConfig, language: string) {
  if (inputs.inspectorTags?.length) {
    return inputs.inspectorTags
      .flatMap((tag) => Object.entries(tag))
      .map(([key, value]) => ({
        label: `${key.charAt(0).toUpperCase()}${key.slice(1)}`.replaceAll('_', ' '),
        value,
      }));
  }
  return dropdowns.flatMap((dropdown) => {
    const value = inputs.dropdowns[dropdown.id];
    if (value === undefined) return [];
    const label = translateMediaLabel(dropdown.label, language);
    return [{ label, value: dropdownOptionLabel(dropdown, value, language) }];
  });
}
