// The sprite editor as a plugin of a project.
import { useQuery } from '@tanstack/react-query';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { pluginGuardedNavigate } from '../../core/guards/guardedNavigate';
import { usePluginWorkspaceGuard } from '../../core/guards/usePluginWorkspaceGuard';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';
import { spriteEditorHandoffStore } from '../../plugins/handoff/handOffStores';
import { useToast } from '../../plugins/media/useToast';
import { WorkspaceHeader } from '../../plugins/workspace-kit/WorkspaceHeader';
import { useIsPresentation } from '../../plugins/workspaces/presentation';
import type { PluginWorkspaceProps, ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { getCurrentLanguage, loadTexts, translateUiText, useTranslation } from '../../text';
import { Badge, Button } from '../../ui';
import { localizeStatusMessage } from '../shell/localizeStatusMessage';
import type { DownloadedFile } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { readEntrySprite } from './entrySprite';
import { SpriteEditorEmbed, type SpriteEmbedSource } from './SpriteEditorEmbed';
import { SpriteHistoryPanel } from './SpriteHistoryPanel';
import { saveExportFiles } from './spriteHistory';
import { type UnsavedSprite, unsavedSprites } from './unsavedSprite';

await loadTexts('sprite', 'media');

export function SpriteEditorChannelWorkspace({ channel, plugin }: PluginWorkspaceProps) {
  const { mediaHistory, projects, unsavedWork } = useServices();
  const { toast, showToast } = useToast();
  const isPresentation = useIsPresentation();
  const { projectId, pluginType, category, legacyWorkChannelId, scopeKey } = channel;
  const context = useMemo<GenerationContext>(
    () => ({ projectId, pluginType, category, legacyWorkChannelId, pluginName: plugin.displayName }),
    [projectId, pluginType, category, legacyWorkChannelId, plugin],
  );
  const unsaved = useMemo(
    () => unsavedSprites.at({ projectId, store: unsavedWork, projects }),
    [projectId, unsavedWork, projects],
  );
  useUnsavedGuard(scopeKey, unsaved);
  const handOff = useHandOff(scopeKey, context, showToast);
  const given = useMemo(
    () => ({
      historyPanel: () => <SpriteHistoryPanel context={context} />,
      downloadSink: async (files: readonly DownloadedFile[]) => {
        const notes = await saveExportFiles(mediaHistory, context, files);
        const language = getCurrentLanguage();
        for (const note of notes) {
          showToast(localizeStatusMessage(note, (text) => translateUiText(text, language), language));
        }
      },
    }),
    [context, mediaHistory, showToast],
  );
  return (
    <div className="relative flex h-full min-h-0 flex-col">
      {!isPresentation && <StandaloneBars channel={channel} />}
      {handOff.loading ? (
        <LoadingAnimation />
      ) : (
        <SpriteEditorEmbed key={`${scopeKey} ${handOff.count}`} source={handOff.source} unsaved={unsaved} {...given} />
      )}
      {toast}
    </div>
  );
}

function LoadingAnimation() {
  const { t } = useTranslation();
  return (
    <p role="status" className="m-auto p-6 text-muted">
      {t('spriteEditor.loadingAnimation')}
    </p>
  );
}

/** Leaving with unsaved changes asks first. */
function useUnsavedGuard(key: string, unsaved: UnsavedSprite): void {
  useEffect(() => {
    const { register, unregister } = usePluginWorkspaceGuard.getState();
    register(key, { isDirty: () => SpriteEditorStore.getState().dirty, discard: () => unsaved.discard() });
    return () => unregister(key);
  }, [key, unsaved]);
}

interface HandOff {
  loading: boolean;
  source?: SpriteEmbedSource;
  /** Every animation that was handed over gets an editor of its own. */
  count: number;
}

/** Takes the animation that another workspace has sent here. */
function useHandOff(key: string, context: GenerationContext, showToast: (text: string) => void): HandOff {
  const { t } = useTranslation();
  const services = useServices();
  const [handOff, setHandOff] = useState<HandOff>({ loading: false, count: 0 });
  // `consume` hands it over once, but React may run the effect twice.
  const taken = useRef<{ key: string; entry: MediaHistoryEntry } | null>(null);
  const sayFailed = useRef(() => {});
  sayFailed.current = () => showToast(t('spriteEditor.loadEntryFailed'));

  useEffect(() => {
    const entry = spriteEditorHandoffStore.getState().consume(key);
    if (entry) taken.current = { key, entry };
    const current = taken.current;
    if (current?.key !== key) return;
    let shown = true;
    setHandOff(({ count }) => ({ loading: true, count }));
    readEntrySprite(services, context, current.entry).then(
      ({ bytes, name }) => {
        if (!shown) return;
        taken.current = null;
        setHandOff(({ count }) => ({ loading: false, count: count + 1, source: { kind: 'bytes', bytes, name } }));
      },
      () => {
        if (!shown) return;
        taken.current = null;
        setHandOff(({ count }) => ({ loading: false, count }));
        sayFailed.current();
      },
    );
    return () => {
      shown = false;
    };
  }, [key, context, services]);
  return handOff;
}

/** Where no project's screen stands around the editor. */
function StandaloneBars({ channel }: { channel: ProjectPluginContext }) {
  const { t } = useTranslation();
  const { projects } = useServices();
  const dirty = SpriteEditorStore((state) => state.dirty);
  const { projectId } = channel;
  const project = useQuery({
    queryKey: ['sprite-editor-project', projectId],
    queryFn: () => projects.getById(projectId),
  });
  return (
    <>
      <WorkspaceBar channel={channel} />
      <WorkspaceHeader
        title={t('spriteEditor.breadcrumb')}
        subtitle={project.data?.name}
        navigationLabel={t('spriteEditor.breadcrumb')}
        activeTab=""
        onTabChange={() => {}}
        actions={
          <>
            <Badge tone={dirty ? 'warning' : 'success'}>
              {t(dirty ? 'spriteEditor.unsaved' : 'spriteEditor.saved')}
            </Badge>
            <Button
              size="sm"
              variant="ghost"
              onClick={() => pluginGuardedNavigate(() => NavigationStore.getState().openProject(projectId))}
            >
              <ArrowLeft aria-hidden className="size-4" />
              {t('spriteEditor.backToProject')}
            </Button>
          </>
        }
      />
    </>
  );
}
