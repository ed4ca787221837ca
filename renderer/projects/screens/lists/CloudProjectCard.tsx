import { Cloud, CloudAlert, Download, Trash2, TriangleAlert } from 'lucide-react';
import { useTranslation } from '../../../text';
import { Button } from '../../../ui';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { RemovalButton, StandInProjectCard } from './StandInProjectCard';

interface CloudProjectCardProps {
  project: RemoteProjectSummary;
  onImport: () => void;
  onRetryCleanup: () => void;
  onDelete: () => void;
}

/** A project of the account that isn't on this device yet. */
export function CloudProjectCard({ project, onImport, onRetryCleanup, onDelete }: CloudProjectCardProps) {
  const { t } = useTranslation();
  const { name, recoveryRequired = false } = project;
  return recoveryRequired ? (
    <StandInProjectCard
      name={name}
      icon={<CloudAlert aria-hidden />}
      description={t('projects.recoveryHint')}
      descriptionIcon={<TriangleAlert aria-hidden />}
      badge={t('projects.recovery')}
      actions={
        <Button
          variant="subtle"
          size="sm"
          aria-label={`${t('projects.retryCleanup')}: ${name}`}
          onClick={onRetryCleanup}
        >
          {t('projects.retryCleanup')}
        </Button>
      }
    />
  ) : (
    <StandInProjectCard
      name={name}
      icon={<Cloud aria-hidden />}
      description={t('projects.cloudHint')}
      descriptionIcon={<Download aria-hidden />}
      badge={t('projects.cloud')}
      main={{ label: t('projects.importCloudProject', { name }), onClick: onImport }}
      actions={
        <RemovalButton
          label={t('projects.deleteCloud')}
          projectName={name}
          icon={<Trash2 aria-hidden />}
          onClick={onDelete}
        />
      }
    />
  );
}
