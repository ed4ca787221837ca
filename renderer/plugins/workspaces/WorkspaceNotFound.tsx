/*
 * Tells people that a workspace couldn't be found and offers a button back to the project. It
 * needs nothing but the project id, so it also works when no plugin was found.
 */
import { Blocks } from 'lucide-react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useTranslation } from '../../text';
import { Button, EmptyState } from '../../ui';

export function WorkspaceNotFound({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  return (
    <div className="grid h-full min-h-80 place-items-center p-4">
      <EmptyState
        layout="stage"
        icon={<Blocks />}
        title={t('workspace.notFound')}
        description={t('workspace.notFoundDesc')}
        action={<Button onClick={() => NavigationStore.getState().openProject(projectId)}>{t('common.back')}</Button>}
      />
    </div>
  );
}
