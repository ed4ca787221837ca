import { useState } from 'react';
import type { CurationKind } from '../../../projects/model/pluginDefinition';
import { useConfigLabel } from '../../kit/configLabels';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { ChipRow } from '../../kit/pieces';
import type { ProductionTabSpec } from '../model/productionConfigs';
import { LibraryCardGrid } from './LibraryCardGrid';
import { AssetSearchField, ShowIncompatibleToggle } from './libraryPieces';

interface BrowserTabProps {
  tab: ProductionTabSpec<'browser'>;
  curationKind: CurationKind;
}

export function BrowserTab({ tab, curationKind }: BrowserTabProps) {
  const translate = useConfigLabel();
  const [showIncompatible, setShowIncompatible] = useState(false);
  const { search, chips = [], groups = [], cards = 6, cardLabel = 'Asset' } = tab;
  return (
    <LeftPanelBody>
      {search && <AssetSearchField />}
      {chips.length > 0 && <ChipRow chips={chips} />}
      {groups.map((group) => (
        <Field key={group.title} label={translate(group.title)}>
          <ChipRow chips={group.chips} />
        </Field>
      ))}
      <ShowIncompatibleToggle on={showIncompatible} onToggle={setShowIncompatible} />
      <LibraryCardGrid
        count={cards}
        label={translate(cardLabel)}
        showIncompatible={showIncompatible}
        curationKind={curationKind}
      />
    </LeftPanelBody>
  );
}
