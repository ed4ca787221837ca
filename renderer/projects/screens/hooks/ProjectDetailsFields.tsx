import { useId } from 'react';
import { InputField, TextareaField } from '../../../ui';
import { MAX_DESCRIPTION_LENGTH, MAX_NAME_LENGTH, type ProjectDetails } from './projectDetails';

interface ProjectDetailsFieldsProps {
  value: ProjectDetails;
  onChange: (value: ProjectDetails) => void;
  labels: { name: string; description: string; namePlaceholder?: string; descriptionPlaceholder?: string };
  disabled?: boolean;
}

export function ProjectDetailsFields({ value, onChange, labels, disabled }: ProjectDetailsFieldsProps) {
  const id = useId();
  return (
    <>
      <InputField
        id={`${id}-name`}
        label={labels.name}
        placeholder={labels.namePlaceholder}
        value={value.name}
        onChange={({ target }) => onChange({ ...value, name: target.value })}
        maxLength={MAX_NAME_LENGTH}
        required
        disabled={disabled}
      />
      <TextareaField
        id={`${id}-description`}
        label={labels.description}
        placeholder={labels.descriptionPlaceholder}
        value={value.description}
        onChange={({ target }) => onChange({ ...value, description: target.value })}
        maxLength={MAX_DESCRIPTION_LENGTH}
        rows={5}
        disabled={disabled}
      />
    </>
  );
}
