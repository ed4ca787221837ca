// The code workbench: explorer, editor, terminals and the code agent of one plugin of a project.
import './workbench.css';
import { type ComponentType, useCallback, useEffect, useMemo, useState } from 'react';
import { type CodeReference, dedupeCodeReferences, flattenFileTree } from '../../agents/composer/codeReferences';
import { isDesktop } from '../../core/desktopBridge';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import { useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import { WorkspaceHeader } from '../../plugins/workspace-kit/WorkspaceHeader';
import { useIsPresentation } from '../../plugins/workspaces/presentation';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { categoryLabel, loadTexts, useTranslation, useUiText } from '../../text';
import { ConfirmDialog, UnsavedChangesDialog } from '../../ui';
import type { ModelViewProps } from '../assets/AssetPreviewDialog';
import { BottomPanel } from '../assets/BottomPanel';
import { useProjectAssets } from '../assets/useProjectAssets';
import { CodeChatPanel } from '../chat/CodeChatPanel';
import { useCodeAgentChat } from '../chat/useCodeAgentChat';
import { EditorPane } from '../editor/EditorPane';
import { loadEditorApi } from '../editor/loadEditor';
import { CodeExplorerPanel } from '../explorer/CodeExplorerPanel';
import { findExplorerNode, insertExplorerChild } from '../explorer/explorerTree';
import { useProjectTree } from '../explorer/useProjectTree';
import { ConnectFolderPrompt } from '../folder/ConnectFolderPrompt';
import { prepareCodeRoot } from '../folder/prepareCodeRoot';
import { resolveCodeRoot } from '../folder/resolveCodeRoot';
import { useWorkbenchLayout } from '../folder/useWorkbenchLayout';
import { applyDiagnosticMarkers, useBuiltinMarkers } from '../language/diagnosticMarkers';
import { LanguageEditReview } from '../language/LanguageEditReview';
import { useLanguageServerSession } from '../language/useLanguageServerSession';
import { countDiagnosticsByFile, diagnosticCountsFor } from '../model/codeDiagnostic';
import { codeFilePath, isAbsoluteCodeRoot, relativeCodePath, separatorOf } from '../model/codePaths';
import type { CodeFolder } from '../model/codeServices';
import { engineProfileOf } from '../model/engineProfile';
import { toFileUri } from '../model/fileUri';
import { isFileDirty, type OpenFile, type RevealLineRequest } from '../model/openFile';
import type { SourceBundle } from '../model/sourceBundle';
import { type PatchDirtyChoice, unsavedTexts } from '../patches/applyAgentPatch';
import { readSourceFile } from '../services/readSourceFile';
import { onTerminalPrompt } from '../terminal/ptyClient';
import { AgentSources } from './agentSources';
import { CodeWorkbenchLayout } from './CodeWorkbenchLayout';
import { freeFileName } from './freeFileName';
import { useAgentPatches } from './useAgentPatches';
import { useCodeFiles, useFilesOnDisk, useLatest, useRestoredTabs } from './useCodeFiles';
import { useDroppedFiles } from './useDroppedFiles';
import { useFolderSwitch } from './useFolderSwitch';
import { useOpenFiles } from './useOpenFiles';
import { useQuestion } from './useQuestion';

await loadTexts('code', 'agents');

interface CodeEditorWorkspaceProps extends PluginWorkspaceProps {
  /** Shows models among the project's assets. */
  Viewport3D?: ComponentType<ModelViewProps>;
}

export function CodeEditorWorkspace(props: CodeEditorWorkspaceProps) {
  // Nothing of one plugin's workbench lives on in another's.
  return <Workbench key={props.channel.scopeKey} {...props} />;
}

const SCAFFOLD_FOLDERS: Readonly<Record<string, string>> = { cs: 'Assets/Scripts', gd: 'scripts' };

function Workbench({ channel, plugin, Viewport3D }: CodeEditorWorkspaceProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const services = useServices();
  const { projects, scopedFs, codeGraph, codeWorkspaceState } = services;
  const isPresentation = useIsPresentation();
  const { projectId, pluginType, legacyWorkChannelId, scopeKey } = channel;
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data: project, loading: projectLoading } = useLegacyAsyncData(
    () => projects.getById(projectId),
    [projects, projectId, revision],
  );

  const rootPath = resolveCodeRoot(project, channel);
  const engine = useMemo(() => engineProfileOf(pluginType), [pluginType]);
  const folder = useMemo<CodeFolder>(
    () => ({ projectId, pluginType, legacyWorkChannelId, rootPath }),
    [projectId, pluginType, legacyWorkChannelId, rootPath],
  );
  const tree = useProjectTree(rootPath, engine);
  const tabs = useOpenFiles();
  const [selectedFolderId, setSelectedFolderId] = useState<string | null>(null);
  const [references, setReferences] = useState<readonly CodeReference[]>([]);
  const [revealLineRequest, setRevealLineRequest] = useState<RevealLineRequest | null>(null);

  const currentProject = useLatest(() => project);
  const prepareRoot = useCallback(
    () => prepareCodeRoot(scopedFs, currentProject(), rootPath),
    [scopedFs, currentProject, rootPath],
  );
  const language = useLanguageServerSession(channel, pluginType, rootPath, prepareRoot, tabs.activeId);
  const layout = useWorkbenchLayout(codeWorkspaceState, folder, tabs.files, tabs.activeId);

  const overwriting = useQuestion<OpenFile, boolean>(false);
  const patching = useQuestion<readonly OpenFile[], PatchDirtyChoice>('cancel');
  const files = useCodeFiles({ folder, tree, tabs, language, mayOverwrite: overwriting.ask });
  const { onDisk } = files;
  useRestoredTabs(tree, rootPath, layout, tabs, files, language);
  const missingFileIds = useFilesOnDisk(tree, tabs, files, language, scopedFs);
  const patches = useAgentPatches({ folder, fs: files.fs, texts: files.texts, askAboutUnsaved: patching.ask });
  const assets = useProjectAssets({
    ...{ project, codeFolder: folder, projectTree: tree, selectedFolderId },
    shown: layout.panels.bottomTab === 'assets' && !layout.panels.bottomHidden,
  });
  const dropped = useDroppedFiles({ rootPath, tree, prepareRoot, onImported: () => files.invalidate() });
  const folderSwitch = useFolderSwitch({
    folder,
    tabs,
    files,
    onSame: () => {
      if (tree.error !== null) void tree.reload();
    },
    onSwitched: () => {
      setSelectedFolderId(null);
      layout.finishRestore();
    },
  });
  useUnsavedGuard(scopeKey, tabs.latest, files);
  const tabDiagnostics = useDiagnostics(rootPath, language);

  const currentTree = useLatest(() => tree.tree);
  const sources = useMemo(
    () => new AgentSources({ fs: files.fs, tree: currentTree, openFiles: tabs.latest }),
    [files.fs, currentTree, tabs.latest],
  );
  const applyPatch = useLatest(patches.applyPatch);
  const reloadTree = useLatest(() => tree.reload({ silent: true }));
  useEffect(() => (onDisk ? onTerminalPrompt(() => void reloadTree()) : undefined), [onDisk, reloadTree]);
  const bundle = useMemo<SourceBundle | null>(
    () =>
      onDisk
        ? {
            fs: files.fs,
            rootPath,
            prepareRoot,
            reloadTree,
            applyPatch,
            buildCodeGraph: async () => {
              const overlays = unsavedTexts(rootPath, files.texts);
              // The agent asks for files of the graph, and gets those of the tree.
              const [graph] = await Promise.all([codeGraph.build({ ...folder, overlays }), reloadTree()]);
              return graph;
            },
            resolveCodeQueries: (...query) => sources.resolveQueries(...query),
          }
        : null,
    [onDisk, files.fs, rootPath, prepareRoot, reloadTree, applyPatch, codeGraph, folder, files.texts, sources],
  );

  /** Of the offline agent, whose names come from what people wrote. */
  const writeAgentFile = async (fileName: string, content: string) => {
    const place = SCAFFOLD_FOLDERS[engine.ext] ?? 'src';
    if (!onDisk) {
      const parent = findExplorerNode(tree.tree, 'dir_scripts') ?? tree.tree;
      const name = freeFileName(fileName, parent.children?.map((child) => child.name) ?? []);
      const node = { id: `agent_${Date.now().toString(36)}`, name, kind: 'file' as const, content };
      tree.setTree((now) => insertExplorerChild(now, parent.id, node));
      tabs.add({ id: node.id, name, content, savedContent: content });
      tabs.activate(node.id);
      return;
    }
    const parent = codeFilePath(rootPath, place);
    const taken = await files.fs.listDir(parent).catch(() => []);
    const name = freeFileName(
      fileName,
      taken.map((entry) => entry.name),
    );
    const id = codeFilePath(rootPath, `${place}/${name}`);
    tabs.add({ id, name, content, savedContent: '' });
    tabs.activate(id);
    await prepareRoot();
    await files.fs.mkdir(parent);
    await files.save(id);
  };
  const chatContext = useMemo(
    () => ({ projectId, pluginType, legacyWorkChannelId, pluginName: plugin.displayName }),
    [projectId, pluginType, legacyWorkChannelId, plugin],
  );
  const chat = useCodeAgentChat(chatContext, { files: bundle, writeFile: writeAgentFile });

  const [closing, setClosing] = useState<{ id: string; saving: boolean; error?: string } | null>(null);
  const closingFile = closing && tabs.find(closing.id);
  const saveAndClose = async (id: string) => {
    setClosing({ id, saving: true });
    try {
      const written = await files.save(id);
      const isSaved = written === undefined || tabs.find(id)?.content === written;
      if (isSaved) files.close([id]);
      setClosing(isSaved ? null : { id, saving: false });
    } catch (error) {
      setClosing({ id, saving: false, error: error instanceof Error ? error.message : String(error) });
    }
  };

  const saveTab = (id: string) => {
    files.save(id).catch((error: Error) => files.setFailure(error.message));
  };

  const openPath = (path: string) => {
    const id = path.replaceAll('/', separatorOf(rootPath));
    const node = findExplorerNode(tree.tree, id) ?? findExplorerNode(tree.tree, path);
    if (node) void files.open(node);
    return node;
  };
  const referenceCandidates = useMemo(() => flattenFileTree(tree.tree), [tree.tree]);
  const activePath = tabs.activeId === null ? null : relativeCodePath(rootPath, tabs.activeId);
  const dirtyTabs = tabs.files.filter(isFileDirty);
  const loadForReview = useLatest(async (path: string) => {
    const wanted = path.toLowerCase();
    const open = tabs.latest().find(({ id }) => id.replaceAll('\\', '/').toLowerCase() === wanted);
    return open?.content ?? (await readSourceFile(files.fs, path)).text;
  });
  const invalidateAll = () => files.invalidate();

  if (isDesktop() && project && !isAbsoluteCodeRoot(rootPath)) return <ConnectFolderPrompt channel={channel} />;
  return (
    <div className="flex h-full min-h-0 flex-col">
      {!isPresentation && <WorkspaceBar channel={channel} />}
      <WorkspaceHeader
        compact={isPresentation}
        title={channel.name}
        subtitle={[categoryLabel(channel.category), engine.engineName, engine.language].join(' · ')}
        activeTab=""
        onTabChange={() => {}}
        navigationLabel=""
      />
      <CodeWorkbenchLayout
        layout={layout}
        explorer={
          <CodeExplorerPanel
            key={rootPath}
            root={tree.tree}
            rootPath={rootPath}
            loading={projectLoading || !tree.ready || (onDisk && tree.tree.id !== rootPath && tree.error === null)}
            width={layout.leftWidth}
            activeFileId={tabs.activeId}
            selectedFolderId={selectedFolderId}
            onOpenFile={(node) => void files.open(node)}
            onSelectFolder={({ id }) => setSelectedFolderId(id)}
            onCreate={async (parent, name, kind) => {
              await prepareRoot();
              const node = await tree.createEntry(parent, name, kind);
              invalidateAll();
              if (kind === 'file') {
                // Whoever makes a file wants to write in it.
                void files.open(node).then(() => setRevealLineRequest({ fileId: node.id, line: 1 }));
              }
              return node;
            }}
            onRename={async (node, name) => {
              await files.settled();
              const renamed = await tree.renameEntry(node, name);
              const moved = files.follow(node, renamed);
              setSelectedFolderId((id) => (id && moved.get(id)?.id) ?? id);
              invalidateAll();
              return renamed;
            }}
            onDelete={files.removeNode}
            onMoveNodes={async (ids, target) => {
              await files.settled();
              const result = await tree.moveEntries(ids, target.id);
              for (const { before, after } of result.moved) {
                const moved = files.follow(before, after);
                setSelectedFolderId((id) => (id && moved.get(id)?.id) ?? id);
              }
              if (result.moved.length > 0) invalidateAll();
              return result;
            }}
            onDropAsset={(assetId, target) => assets.addAssetToFolder(assetId, target)}
            onDropFiles={onDisk ? dropped.onDropFiles : undefined}
            onRefresh={async () => {
              await tree.refresh();
              invalidateAll();
            }}
            onReveal={onDisk ? ({ id }) => scopedFs.revealInFolder(id) : undefined}
            onOpenFolder={onDisk ? folderSwitch.choose : undefined}
            onSaveActive={() => {
              if (tabs.activeId !== null) saveTab(tabs.activeId);
            }}
            importBusy={dropped.importBusy}
            importStatus={dropped.importStatus}
            openFolderBusy={folderSwitch.busy || dropped.importBusy}
            openFolderError={folderSwitch.error}
            moveError={files.failure ?? tree.error}
          />
        }
        languageReview={
          language.pendingEdit && (
            <LanguageEditReview
              edit={language.pendingEdit}
              root={rootPath}
              load={loadForReview}
              apply={applyPatch}
              onPreview={patches.setReview}
              onClosePreview={patches.closeReview}
              onClose={() => {
                language.clearEdit();
                patches.closeReview();
              }}
            />
          )
        }
        editor={
          <EditorPane
            openFiles={tabs.files}
            activeFileId={tabs.activeId}
            missingFileIds={missingFileIds}
            tabDiagnostics={tabDiagnostics.countsOf}
            preferences={layout.editor}
            review={patches.review}
            revealLineRequest={revealLineRequest}
            referencePath={activePath}
            onSelectTab={tabs.activate}
            onCloseTab={(id) => {
              const file = tabs.find(id);
              if (file && isFileDirty(file)) setClosing({ id, saving: false });
              else files.close([id]);
            }}
            onChange={files.type}
            onSave={saveTab}
            onReorder={tabs.reorder}
            onOpenLocation={(path, line, column) => {
              const node = openPath(path);
              if (node) setRevealLineRequest({ fileId: node.id, line, column });
            }}
            onCloseReview={patches.closeReview}
            onEditorMount={tabDiagnostics.mark}
          />
        }
        bottom={(frame) => (
          <BottomPanel
            {...frame}
            {...assets.panel}
            rootPath={rootPath}
            prepareRoot={prepareRoot}
            live={onDisk}
            Viewport3D={Viewport3D}
          />
        )}
        chat={(headerActions) => (
          <CodeChatPanel
            chat={chat}
            scope={scopeKey}
            headerActions={headerActions}
            referenceCandidates={referenceCandidates}
            resolveCodeReference={(reference) => sources.resolveReference(reference)}
            pendingCodeReferences={references}
            onPendingCodeReferencesChange={(next) => setReferences(dedupeCodeReferences(next))}
            onOpenFile={openPath}
            onReviewPatch={(messageId, index) => void patches.reviewPatchChange(chat.messages, messageId, index)}
            onPatchChangeDecision={(messageId, index, approved) => {
              void chat.decidePatchChange(messageId, index, approved);
              patches.closeReview();
            }}
          />
        )}
      />
      <UnsavedChangesDialog
        open={Boolean(closingFile)}
        fileName={closingFile?.name ?? null}
        fileCount={1}
        busy={closing?.saving}
        error={closing?.error}
        onSave={() => {
          if (closing) void saveAndClose(closing.id);
        }}
        onDiscard={() => {
          if (closing) {
            files.revert(closing.id);
            files.close([closing.id]);
          }
          setClosing(null);
        }}
        onCancel={() => setClosing(null)}
      />
      <UnsavedChangesDialog
        mode="applyPatch"
        open={patching.subject !== null}
        fileName={patching.subject?.length === 1 ? (patching.subject[0]?.name ?? null) : null}
        fileCount={patching.subject?.length ?? 0}
        onSave={() => patching.answer('save')}
        onDiscard={() => patching.answer('discard')}
        onCancel={() => patching.answer('cancel')}
      />
      <UnsavedChangesDialog
        open={folderSwitch.waitingPath !== null}
        fileName={dirtyTabs.length === 1 ? (dirtyTabs[0]?.name ?? null) : null}
        fileCount={dirtyTabs.length}
        busy={folderSwitch.busy}
        error={folderSwitch.error}
        onSave={() => folderSwitch.confirm(true)}
        onDiscard={() => folderSwitch.confirm(false)}
        onCancel={folderSwitch.cancel}
      />
      <ConfirmDialog
        open={overwriting.subject !== null}
        title={text('Overwrite the changed file?')}
        message={`${overwriting.subject?.name ?? ''}: ${text('another program has changed this file since it was opened.')}`}
        confirmLabel={text('Overwrite')}
        cancelLabel={t('common.cancel')}
        tone="danger"
        onConfirm={() => overwriting.answer(true)}
        onCancel={() => overwriting.answer(false)}
      />
    </div>
  );
}

/** Leaving with unsaved files asks first. Registering again keeps an open question. */
function useUnsavedGuard(
  key: string,
  openFiles: () => readonly OpenFile[],
  files: { saveAll(): Promise<void>; discardAll(): void },
): void {
  const saveAll = useLatest(files.saveAll);
  const discardAll = useLatest(files.discardAll);
  useEffect(() => {
    const { register, unregister } = useCodeEditorGuard.getState();
    const getDirtyNames = () =>
      openFiles()
        .filter(isFileDirty)
        .map(({ name }) => name);
    register(key, { saveAll, discardAll, getDirtyNames });
    return () => unregister(key);
  }, [key, openFiles, saveAll, discardAll]);
}

/** Marks problems in the editor and counts them for the tabs. */
function useDiagnostics(
  rootPath: string,
  { diagnostics, ready }: Pick<ReturnType<typeof useLanguageServerSession>, 'diagnostics' | 'ready'>,
) {
  const builtin = useBuiltinMarkers(rootPath);
  const counts = useMemo(() => countDiagnosticsByFile([...diagnostics, ...builtin]), [diagnostics, builtin]);
  const mark = useLatest(() => {
    loadEditorApi().then(
      (monaco) => applyDiagnosticMarkers(monaco, diagnostics),
      () => {},
    );
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a session that starts anew has lost its marks.
  useEffect(mark, [diagnostics, ready, mark]);
  useEffect(
    () => () => {
      loadEditorApi().then(
        (monaco) => applyDiagnosticMarkers(monaco, []),
        () => {},
      );
    },
    [],
  );
  return { countsOf: (id: string) => diagnosticCountsFor(counts, toFileUri(id)), mark };
}
