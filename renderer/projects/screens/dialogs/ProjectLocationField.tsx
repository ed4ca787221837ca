import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Button, ControlRow, failureText, InputField } from '../../../ui';
import type { ProjectPlace } from './projectPlace';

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

  const browse = async () => {
    setError(null);
    try {
      const parentFolder = await scopedFs.selectDirectory();
      if (parentFolder !== null) onChange({ parentFolder, folderName: place?.folderName || projectName.trim() });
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
        error={error}
        readOnly
        readOnlyStyle
        disabled={disabled}
      />
      <Button size="sm" variant="subtle" className="h-control" disabled={disabled} onClick={() => void browse()}>
        <FolderOpen aria-hidden />
        {t('newProject.browse')}
      </Button>
    </ControlRow>
  );
}
