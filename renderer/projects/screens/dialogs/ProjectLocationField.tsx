import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { useServices } from '../../../app/core/services';
import { Button, ControlRow, InputField } from '../../../app/ui';
import { useTranslation } from '../../../text';
import { safeFolderName } from '../../model/files/fileNames';
import { joinPath } from '../../model/files/paths';

export interface ProjectPlace {
  parentFolder: string;
  /** The project's name when the first folder was chosen. While it is empty, the folder is named as the project is. */
  folderName: string;
}

interface ProjectLocationFieldProps {
  place: ProjectPlace | null;
  onChange: (place: ProjectPlace) => void;
  projectName: string;
  disabled: boolean;
}

/** Where on this computer the project's folder is made. */
export function ProjectLocationField({ place, onChange, projectName, disabled }: ProjectLocationFieldProps) {
  const { t } = useTranslation();
  const { scopedFs } = useServices();
  const [error, setError] = useState<string | null>(null);
  const folderName = place?.folderName || projectName.trim();

  const browse = async () => {
    setError(null);
    try {
      const parentFolder = await scopedFs.selectDirectory();
      if (parentFolder !== null) onChange({ parentFolder, folderName });
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : String(failure));
    }
  };

  return (
    <ControlRow>
      <InputField
        id="np-loc"
        label={t('newProject.location')}
        placeholder={t('newProject.locationPlaceholder')}
        value={place?.parentFolder ?? ''}
        hint={place && folderName !== '' && joinPath(place.parentFolder, safeFolderName(folderName))}
        error={error}
        readOnly
        readOnlyStyle
        disabled={disabled}
      />
      <Button variant="subtle" disabled={disabled} onClick={() => void browse()}>
        <FolderOpen aria-hidden />
        {t('newProject.browse')}
      </Button>
    </ControlRow>
  );
}
