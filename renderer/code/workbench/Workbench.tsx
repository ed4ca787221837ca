import { type ComponentType, useEffect, useMemo } from 'react';
import { useServices } from '../../core/services';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import type { Project } from '../../projects/model/project';
import { UnsavedChangesDialog } from '../../ui';
import type { ModelViewProps } from '../assets/AssetPreviewDialog';
import { BottomPanel } from '../assets/BottomPanel';
import { useProjectAssets } from '../assets/useProjectAssets';
import { useProjectTree } from '../explorer/useProjectTree';
import { codeFolders, codeLayouts } from '../folder/codeFolders';
import { lendFolder } from '../folder/lendFolder';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import { codeRootName } from '../folder/resolveCodeRoot';
import { useWorkbenchLayout } from '../folder/useWorkbenchLayout';
import { LanguageEditReview } from '../language/LanguageEditReview';
import { useLanguageServerSession } from '../language/useLanguageServerSession';
import { useQuestion } from '../model/useQuestion';
import { ChatArea } from './ChatArea';
import { CodeWorkbenchLayout } from './CodeWorkbenchLayout';
import { EditorArea } from './EditorArea';
import { ExplorerArea } from './ExplorerArea';
import { useChangeReview } from './useChangeReview';

export interface WorkbenchProps extends PluginWorkspaceProps {
  project: Project | null;
  rootPath: string;
  /** Shows models among the project's assets. */
  Viewport3D?: ComponentType<ModelViewProps>;
}

/** The panels of the workbench, around one open code folder. */
export function Workbench({ channel, plugin, project, rootPath, Viewport3D }: WorkbenchProps) {
  const services = useServices();
  const { projectId, pluginType, legacyWorkChannelId } = channel;
  const rootName = codeRootName(project, rootPath);
  const { folder, layout } = useMemo(() => {
    const place = { projectId, pluginType, legacyWorkChannelId, rootPath, rootName };
    return { folder: codeFolders.at({ place, services }), layout: codeLayouts.at({ scope: place, services }) };
  }, [services, projectId, pluginType, legacyWorkChannelId, rootPath, rootName]);
  useEffect(() => folder.show(layout), [folder, layout]);

  const { place, tree, language, onDisk, prepareRoot } = folder;
  const { panels, editor, leftWidth } = useWorkbenchLayout(layout);
  const { pendingEdit } = useLanguageServerSession(language);
  const shownTree = useProjectTree(tree);
  const lent = useMemo(() => lendFolder(folder, services.codeGraph), [folder, services]);
  const review = useChangeReview(folder);
  const assets = useProjectAssets({
    project,
    codeFolder: place,
    projectTree: { mode: tree.mode, tree: shownTree.tree, reload: (options) => tree.reload(options) },
    selectedFolderId: shownTree.selectedFolderId,
    shown: panels.bottomTab === 'assets' && !panels.bottomHidden,
  });
  const context = useMemo(
    () => ({ projectId, pluginType, legacyWorkChannelId, pluginName: plugin.displayName }),
    [projectId, pluginType, legacyWorkChannelId, plugin],
  );
  return (
    <>
      <CodeWorkbenchLayout
        layout={layout}
        explorer={
          <ExplorerArea key={rootPath} folder={folder} width={leftWidth} onDropAsset={assets.addAssetToFolder} />
        }
        languageReview={
          pendingEdit &&
          lent.files && (
            <LanguageEditReview
              edit={pendingEdit}
              root={rootPath}
              load={folder.readText}
              apply={lent.files.applyPatch}
              onPreview={review.show}
              onClosePreview={review.close}
              onClose={() => {
                language.clearEdit();
                review.close();
              }}
            />
          )
        }
        editor={
          <EditorArea
            key={rootPath}
            folder={folder}
            preferences={editor}
            review={review.review}
            onCloseReview={review.close}
          />
        }
        bottom={(frame) => (
          <BottomPanel
            {...frame}
            {...assets.panel}
            rootPath={rootPath}
            prepareRoot={prepareRoot}
            terminals={folder.terminals}
            live={onDisk}
            Viewport3D={Viewport3D}
          />
        )}
        chat={(headerActions) => (
          <ChatArea
            folder={folder}
            context={context}
            scope={channel.scopeKey}
            lent={lent}
            review={review}
            headerActions={headerActions}
          />
        )}
      />
      <PatchQuestion folder={folder} />
    </>
  );
}

/** What becomes of unsaved edits in files that a patch changes? The agent may have made it, or a language server. */
function PatchQuestion({ folder: { patching } }: { folder: OpenCodeFolder }) {
  const files = useQuestion(patching);
  return (
    <UnsavedChangesDialog
      mode="applyPatch"
      open={files !== null}
      fileName={files?.length === 1 ? (files[0]?.name ?? null) : null}
      fileCount={files?.length ?? 0}
      onSave={() => patching.answer('save')}
      onDiscard={() => patching.answer('discard')}
      onCancel={() => patching.answer('cancel')}
    />
  );
}
