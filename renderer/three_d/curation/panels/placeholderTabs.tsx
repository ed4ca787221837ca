// Tabs for which there is nothing behind yet: they show what will stand there.
import { useTranslation } from '../../../text';
import { mapInOrder, TextareaField } from '../../../ui';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { PlaceholderPicture } from '../../kit/PlaceholderPicture';
import { ChipRow } from '../../kit/pieces';

/**
 * Needs no props, since its content is fixed: an empty box with a note, and four numbered cards
 * whose pictures are given no kind.
 */
export function ReferenceTab() {
  const { t } = useTranslation();
  return (
    <LeftPanelBody>
      <div className="production-box" data-empty>
        <span aria-hidden>⬆</span>
        {t('production.referenceImage')}
        <small>{t('production.mockNoUpload')}</small>
      </div>
      <Field label={t('production.reference')}>
        <ul className="curation-cards">
          {mapInOrder([1, 2, 3, 4], (number) => (
            <li className="production-card">
              <PlaceholderPicture />
              <span>{`${t('production.reference')} ${number}`}</span>
            </li>
          ))}
        </ul>
      </Field>
    </LeftPanelBody>
  );
}

/**
 * Shows a read-only prompt field above a row of style chips. The chips mix text keys with the
 * plain name 'Game-ready', and ChipRow receives them all untranslated.
 */
export function PromptTab() {
  const { t } = useTranslation();
  return (
    <LeftPanelBody>
      <TextareaField
        flat
        readOnly
        rows={5}
        placeholder={t('production.generationPromptPlaceholder')}
        aria-label={t('production.generationPromptAria')}
      />
      <Field label={t('production.styleProfileLabel')}>
        <ChipRow
          chips={['production.filterStylized', 'production.filterRealistic', 'production.lowpoly', 'Game-ready']}
        />
      </Field>
    </LeftPanelBody>
  );
}

/**
 * Pairs of a text key and a state, in the order shown. The states are constants, so the list looks
 * the same at each render: one done, one active, two waiting. "as const" keeps each pair a tuple
 * with literal types.
 */
const STEPS = [
  ['production.pipelineQueued', 'done'],
  ['production.pipelineGenerateMesh', 'active'],
  ['production.pipelineTexture', 'waiting'],
  ['production.pipelinePackage', 'waiting'],
] as const;

/**
 * The text key doubles as the React key, so no two steps may share one. The state is handed to the
 * styles through data-state.
 */
export function PipelineTab() {
  const { t } = useTranslation();
  return (
    <LeftPanelBody>
      <ol className="grid gap-3">
        {STEPS.map(([label, state]) => (
          <li key={label} className="curation-stage" data-state={state}>
            {t(label)}
          </li>
        ))}
      </ol>
    </LeftPanelBody>
  );
}
