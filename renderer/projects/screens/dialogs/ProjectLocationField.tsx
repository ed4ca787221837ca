import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import { useTranslation } from '../../../text';
import { Button, ControlRow, failureText, InputField } from '../../../ui';
import { freeProjectFolder, type ProjectPlace } from './projectPlace';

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
  const folder = useLegacyAsyncData(
    async () => place && folderName && freeProjectFolder(scopedFs, place, folderName),
    [place?.parentFolder, folderName],
  );

  const browse = async () => {
    setError(null);
    try {
      const parentFolder = await scopedFs.selectDirectory();
      if (parentFolder !== null) onChange({ parentFolder, folderName });
    } catch (failure) {
      setError(failureText(failure));
    }
  };

  return (
    <ControlRow>
      <InputField
        id="np-loc"
        label={t('newProject.location')}
        placeholder={t('newProject.locationPlaceholder')}
        value={place?.parentFolder ?? ''}
        hint={folder.data}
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
