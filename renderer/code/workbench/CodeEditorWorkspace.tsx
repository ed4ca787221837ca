// The code workbench: explorer, editor, terminals and the code agent of one plugin of a project.
import './workbench.css';
import { isDesktop } from '../../core/desktopBridge';
import { useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import { WorkspaceHeader } from '../../plugins/workspace-kit/WorkspaceHeader';
import { useIsPresentation } from '../../plugins/workspaces/presentation';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { WorkspaceNotFound } from '../../plugins/workspaces/WorkspaceNotFound';
import type { Project } from '../../projects/model/project';
import type { ProjectRepository } from '../../projects/model/repositories';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { categoryLabel, loadTexts, useTranslation } from '../../text';
import { ContentState } from '../../ui';
import { ConnectFolderPrompt } from '../folder/ConnectFolderPrompt';
import { resolveCodeRoot } from '../folder/resolveCodeRoot';
import { isAbsoluteCodeRoot } from '../model/codePaths';
import { engineProfileOf } from '../model/engineProfile';
import { Workbench, type WorkbenchProps } from './Workbench';

await loadTexts('code', 'agents');

export function CodeEditorWorkspace(props: Omit<WorkbenchProps, 'project' | 'rootPath'>) {
  const { channel } = props;
  const { projects } = useServices();
  const { t } = useTranslation();
  const isPresentation = useIsPresentation();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data: project, loading } = useLegacyAsyncData(
    () => findProject(projects, channel.projectId),
    [projects, channel.projectId, revision],
  );
  const rootPath = resolveCodeRoot(project, channel);
  const { engineName, language } = engineProfileOf(channel.pluginType);

  if (isDesktop() && !loading && !project) return <WorkspaceNotFound projectId={channel.projectId} />;
  if (isDesktop() && project && !isAbsoluteCodeRoot(rootPath)) return <ConnectFolderPrompt channel={channel} />;
  return (
    <div className="flex h-full min-h-0 flex-col">
      {!isPresentation && <WorkspaceBar channel={channel} />}
      <WorkspaceHeader
        compact={isPresentation}
        title={channel.name}
        subtitle={[categoryLabel(channel.category), engineName, language].join(' · ')}
        activeTab=""
        onTabChange={() => {}}
        navigationLabel=""
      />
      {loading && !project ? (
        <ContentState state="loading" message={t('code.loadingFiles')} />
      ) : (
        // Nothing of one plugin's workbench lives on in another's.
        <Workbench key={channel.scopeKey} {...props} project={project} rootPath={rootPath} />
      )}
    </div>
  );
}

/** Also one whose folder is away: its workbench says so, keeps what is open, and goes on when the folder is back. */
async function findProject(projects: ProjectRepository, id: string): Promise<Project | null> {
  const project = await projects.getById(id);
  return project ?? (await projects.list({ includeUnreachable: true })).find((listed) => listed.id === id) ?? null;
}
