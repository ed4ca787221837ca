import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { useServices } from '../../core/services';
import { useIsPresentation } from '../../plugins/workspaces/presentation';
import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { useTranslation } from '../../text';
import { Button, EmptyState } from '../../ui';
import { failureText } from '../../ui/failureText';
import { connectProjectFolder } from './connectFolder';

type Connection = { state: 'open' | 'connecting' } | { state: 'failed'; message: string };

/** Stands in for the workbench while the project has no place on the disk. */
export function ConnectFolderPrompt({ channel }: { channel: ProjectPluginContext }) {
  const services = useServices();
  const { t } = useTranslation();
  const isPresentation = useIsPresentation();
  const [connection, setConnection] = useState<Connection>({ state: 'open' });

  const connect = async () => {
    setConnection({ state: 'connecting' });
    try {
      const rootPath = await services.scopedFs.selectDirectory();
      if (rootPath !== null) {
        await connectProjectFolder(services, { projectId: channel.projectId, rootPath });
        ProjectDataRevisionStore.getState().bump();
      }
      setConnection({ state: 'open' });
    } catch (error) {
      setConnection({ state: 'failed', message: failureText(error) });
    }
  };

  return (
    <div className="flex h-full min-h-80 flex-col">
      {!isPresentation && <WorkspaceBar channel={channel} />}
      <div className="grid flex-1 place-items-center p-4">
        <div className="grid w-full max-w-lg gap-3">
          <EmptyState
            icon={<FolderOpen />}
            title={t('code.connectFolderTitle')}
            description={t('code.connectProjectFolderDescription')}
            action={
              <Button busy={connection.state === 'connecting'} busyLabel={t('code.connecting')} onClick={connect}>
                {t('code.connectProjectFolder')}
              </Button>
            }
          />
          {connection.state === 'failed' && (
            <p role="alert" className="text-center text-label text-danger">
              {connection.message}
            </p>
          )}
        </div>
      </div>
    </div>
  );
}
