import { Cloud, CloudAlert, Download, TriangleAlert } from 'lucide-react';
import { useTranslation } from '../../../text';
import { Badge, Button, Card } from '../../../ui';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { ProjectCardContent } from './ProjectCardContent';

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
  const content = (
    <ProjectCardContent
      cover={
        <div className="relative z-1 grid size-full place-items-center bg-surface-muted text-subtle [&_svg]:size-8">
          {recoveryRequired ? <CloudAlert aria-hidden /> : <Cloud aria-hidden />}
        </div>
      }
      title={name}
      description={t(recoveryRequired ? 'projects.recoveryHint' : 'projects.cloudHint')}
      descriptionIcon={recoveryRequired ? <TriangleAlert aria-hidden /> : <Download aria-hidden />}
      badge={<Badge>{t(recoveryRequired ? 'projects.recovery' : 'projects.cloud')}</Badge>}
    />
  );
  return (
    // With the lower cover it is as high as the cards of local projects, which have no button.
    <Card className="flex flex-col @max-[696px]:flex-row @max-[696px]:items-center overflow-hidden opacity-90 transition-opacity focus-within:opacity-100 hover:opacity-100 has-[>button:focus-visible]:outline-2 has-[>button:focus-visible]:outline-offset-2 [&_.quorvel-project-card\_\_cover]:h-18">
      {recoveryRequired ? (
        content
      ) : (
        <button
          type="button"
          className="flex min-w-0 flex-1 text-left outline-none"
          aria-label={t('projects.importCloudProject', { name })}
          onClick={onImport}
        >
          {content}
        </button>
      )}
      <div className="px-4 pb-4 @max-[696px]:pb-0">
        {recoveryRequired ? (
          <Button variant="subtle" size="sm" onClick={onRetryCleanup}>
            {t('projects.retryCleanup')}
          </Button>
        ) : (
          <Button variant="ghost" size="sm" className="-ml-3" onClick={onDelete}>
            {t('projects.deleteCloud')}
          </Button>
        )}
      </div>
    </Card>
  );
}
