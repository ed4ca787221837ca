import { useTranslation } from '../../text';
import { WorkspaceSkeleton } from '../../ui';

/** While a workspace is looked up, or its code is on its way. */
export function WorkspaceLoading() {
  const { t } = useTranslation();
  return (
    <div className="h-full p-4">
      <WorkspaceSkeleton label={t('workspace.loading')} />
    </div>
  );
}
