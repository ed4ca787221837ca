import { useState } from 'react';
import { useTranslation } from '../../../text';
import { useConfigLabel } from '../../kit/configLabels';
import { ControlRenderer } from '../../kit/controls/ControlRenderer';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import type { ProductionTabSpec } from '../model/productionConfigs';
import { PlaceholderCardGrid } from './LibraryCardGrid';
import { FILTER_GROUPS, LibraryFilterPopover, ShowIncompatibleToggle } from './libraryPieces';

export function CharacterPresetTab({ tab }: { tab: ProductionTabSpec<'characterPreset'> }) {
  const { t } = useTranslation();
  const translate = useConfigLabel();
  const [showIncompatible, setShowIncompatible] = useState(false);
  const {
    styleProfiles = ['Auto', 'ANI Modern', 'PBR Realistic', 'STL Casual'],
    complianceProfiles = ['Safe', 'Adult Full'],
  } = tab;
  const title = translate('Character preset');
  return (
    <LeftPanelBody>
      <Field label={t('production.filterTags')}>
        <div className="grid gap-4">
          <ControlRenderer
            spec={{ kind: 'segmented', label: 'production.styleFamily', options: ['PBR', 'ANI', 'STL'] }}
          />
          <ControlRenderer spec={{ kind: 'select', label: 'production.styleProfile', options: styleProfiles }} />
          <ControlRenderer
            spec={{ kind: 'segmented', label: 'production.complianceProfile', options: complianceProfiles }}
          />
          <ShowIncompatibleToggle on={showIncompatible} onToggle={setShowIncompatible} />
        </div>
      </Field>
      <Field label={title}>
        <LibraryFilterPopover
          placeholder={t('production.searchNamed', { name: title })}
          filterGroups={[FILTER_GROUPS.source, FILTER_GROUPS.tags]}
        />
        <PlaceholderCardGrid count={8} label={t('animationWs.character')} showIncompatible={showIncompatible} />
      </Field>
      <p className="production-hint">{t('production.compatibilityHint')}</p>
    </LeftPanelBody>
  );
}
