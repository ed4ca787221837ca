import { useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { recentProjectsFor } from '../../../core/routes/recentProjects';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import { useTranslation } from '../../../text';
import { Button, ContentState, FormModal, PluginIcon } from '../../../ui';
import { localPluginName } from '../../library/pluginTexts';
import { NewProjectDialogStore, PluginStartStore } from '../../model/dialogStores';
import type { PluginDefinition } from '../../model/pluginDefinition';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { usePluginMetadata } from '../../model/usePluginMetadata';
import { readLocalProjects } from './localProjectsQuery';
import { ProjectPicker } from './ProjectPicker';

/** Starts a plugin in the open project, or in one that the user picks; `PluginStartStore` opens it from anywhere. */
export function PluginStartDialog() {
  const { isOpen, pluginType } = PluginStartStore();
  return isOpen && pluginType !== null && <OpenPluginStart key={pluginType} pluginType={pluginType} />;
}

function OpenPluginStart({ pluginType }: { pluginType: string }) {
  const { projects } = useServices();
  const { data: plugins, isPending } = usePluginMetadata();
  const plugin = plugins?.find((known) => known.pluginType === pluginType);
  const openProjectId = NavigationStore(({ route }) => ('projectId' in route ? route.projectId : null));
  const [goneProjectId, setGoneProjectId] = useState<string | null>(null);

  const start = useCallback(
    async (projectId: string) => {
      const project = await projects.getById(projectId).catch(() => null);
      if (PluginStartStore.getState().pluginType !== pluginType) return;
      if (project) {
        PluginStartStore.getState().close();
        NavigationStore.getState().openProjectPlugin(projectId, pluginType);
      } else {
        setGoneProjectId(projectId);
        ProjectDataRevisionStore.getState().bump();
      }
    },
    [projects, pluginType],
  );

  const isKnown = plugin !== undefined;
  const startsInOpenProject = openProjectId !== null && openProjectId !== goneProjectId && (isKnown || isPending);
  useEffect(() => {
    if (startsInOpenProject && isKnown) void start(openProjectId);
  }, [startsInOpenProject, isKnown, openProjectId, start]);

  return startsInOpenProject ? null : <ChooseProject plugin={plugin} onStart={start} goneProjectId={goneProjectId} />;
}

interface ChooseProjectProps {
  plugin: PluginDefinition | undefined;
  onStart: (projectId: string) => Promise<void>;
  /** The project that could not be opened just now. */
  goneProjectId: string | null;
}

function ChooseProject({ plugin, onStart, goneProjectId }: ChooseProjectProps) {
  const { t } = useTranslation();
  const { projects } = useServices();
  const { close, requestProjectCreation } = PluginStartStore();
  const queries = useQueryClient();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data, loading, error } = useLegacyAsyncData(
    () => readLocalProjects(queries, projects, revision),
    [projects, revision],
  );
  const lastProjectId = NavigationStore((state) => state.lastProjectId);
  const [pickedId, setPickedId] = useState<string | null>(null);

  const list = data ?? [];
  const listed = (wanted: string | null) => list.find(({ id }) => id === wanted)?.id;
  // After a restart only the disk knows which one was opened last.
  const [recent] = recentProjectsFor(list, 1);
  const chosenId = listed(pickedId) ?? listed(lastProjectId) ?? recent?.project.id ?? list[0]?.id ?? null;

  return (
    <FormModal
      open
      onClose={close}
      title={t('library.selectProjectTitle')}
      subtitle={t('library.selectProjectDescription')}
      footer={
        <>
          <Button variant="ghost" onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button disabled={chosenId === null || !plugin} onClick={() => chosenId !== null && void onStart(chosenId)}>
            {t('library.start')}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-5">
        {plugin && (
          <div className="flex items-center gap-3 rounded-xl bg-accent-soft p-3">
            <PluginIcon pluginType={plugin.pluginType} category={plugin.category} />
            <div className="min-w-0">
              <p className="text-caption text-muted">{t('library.selectedPlugin')}</p>
              <p className="truncate font-semibold">{localPluginName(plugin, t)}</p>
            </div>
          </div>
        )}
        <section className="flex flex-col gap-3">
          <div>
            <h3>{t('library.projectSelectionLabel')}</h3>
            <p className="text-label text-muted">{t('library.projectSelectionDescription')}</p>
          </div>
          <ProjectPicker
            projects={list.map(({ id, name }) => ({ key: id, name }))}
            preferredKey={chosenId}
            selectedKey={listed(pickedId) ?? null}
            onSelect={setPickedId}
            label={t('library.projectSelectionLabel')}
            loading={loading}
            empty={t(error ? 'projects.loadFailed' : 'library.noProjects')}
          />
          {goneProjectId !== null && goneProjectId === chosenId && (
            <ContentState
              state="error"
              layout="inline"
              message={`${t('projects.folderMissing')}. ${t('projects.folderMissingHint')}.`}
            />
          )}
          <Button
            variant={data?.length === 0 ? 'primary' : 'subtle'}
            size="sm"
            className="self-start"
            onClick={() => {
              requestProjectCreation();
              NewProjectDialogStore.getState().open();
            }}
          >
            {`+ ${t('projectCard.newProject')}`}
          </Button>
        </section>
      </div>
    </FormModal>
  );
}
