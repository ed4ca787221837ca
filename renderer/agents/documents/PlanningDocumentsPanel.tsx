// The documents beside a planning conversation: reading them in all versions, renaming, saving and deleting them.
import { CircleCheck } from 'lucide-react';
import { useRef, useState } from 'react';
import { useServices } from '../../core/services';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { joinPath } from '../../projects/model/files/paths';
import { localRoot } from '../../projects/model/project';
import type { PersistDestination } from '../../projects/model/projectServices';
import { useProjectArtifactSave } from '../../projects/results/useProjectArtifactSave';
import { SaveDestinationDialog } from '../../projects/screens/dialogs/SaveDestinationDialog';
import { useTranslation, useUiText } from '../../text';
import { ConfirmDialog } from '../../ui';
import { MarkdownMessageText } from '../messages/MarkdownMessageText';
import type { PlanningDocument } from '../planning/planningAgent';
import { DocumentTabsPanel } from './DocumentTabsPanel';
import type { DocumentViewerProps } from './DocumentViewer';
import { findSavedPlanningDocument, planningDocumentFileName } from './planningDocuments';
import { useSavedVersions } from './useSavedVersions';

interface PlanningDocumentsPanelProps
  extends PluginWorkspaceProps,
    Pick<DocumentViewerProps, 'onLoadVersionMarkdown' | 'onRename'> {
  documents: readonly PlanningDocument[];
  activeDocumentId: string | null;
  writtenDocumentId: string | null;
  loading: boolean;
  onSelect: (id: string) => void;
  onDelete: (id: string, version: number) => Promise<unknown>;
}

interface DownloadTarget {
  document: PlanningDocument;
  version: number;
  text: string;
  fileName: string;
  sourceUrl: string;
}

export function PlanningDocumentsPanel({ channel, plugin, onDelete, ...panel }: PlanningDocumentsPanelProps) {
  const { t } = useTranslation();
  const ui = useUiText();
  const { scopedFs } = useServices();
  const { project, pluginWorkspaceAvailable, busy, browse, save } = useProjectArtifactSave(channel, plugin);
  const { documents, writtenDocumentId } = panel;
  const savedVersions = useSavedVersions(
    channel,
    project,
    documents.filter(({ id }) => id !== writtenDocumentId),
  );
  const [target, setTarget] = useState<DownloadTarget | null>(null);
  const [hasSaveFailed, setHasSaveFailed] = useState(false);
  const [deletion, setDeletion] = useState<{
    document: PlanningDocument;
    state: 'asking' | 'running' | 'failed';
  } | null>(null);
  const isSaving = useRef(false);
  const isDeleting = useRef(false);

  const saveTarget = async (
    { document, version, text, fileName, sourceUrl }: DownloadTarget,
    to: PersistDestination,
  ) => {
    const root = project && localRoot(project);
    const folder = to.kind === 'custom' ? to.dir : root && joinPath(root, 'game-design');
    if (folder && (await findSavedPlanningDocument(scopedFs, folder, { id: document.id, version }))) return true;
    const saved = await save({
      fieldKey: 'document',
      label: document.name,
      kind: 'document',
      fileName,
      sourceUrl,
      textContents: text,
      metadata: { documentId: document.id, documentVersion: version },
      destination: to,
    });
    return Boolean(saved?.writtenPath);
  };
  const confirmSave = async (destination: PersistDestination) => {
    if (!target || isSaving.current) return;
    isSaving.current = true;
    setHasSaveFailed(false);
    const isSaved = await saveTarget(target, destination).catch(() => false);
    isSaving.current = false;
    if (isSaved) setTarget(null);
    else setHasSaveFailed(true);
  };
  const confirmDeletion = async () => {
    if (!deletion || isDeleting.current) return;
    const { document } = deletion;
    isDeleting.current = true;
    setDeletion({ document, state: 'running' });
    try {
      await onDelete(document.id, document.version);
      setDeletion(null);
    } catch {
      setDeletion({ document, state: 'failed' });
    } finally {
      isDeleting.current = false;
    }
  };

  return (
    <>
      <DocumentTabsPanel
        {...panel}
        renderMarkdown={(text, growing) => <MarkdownMessageText text={text} growing={growing} />}
        renderSaveStatus={({ id }, version) =>
          savedVersions.has(`${id}:${version}`) && (
            <CircleCheck
              role="img"
              aria-label={t('production.savedLocally')}
              className="size-4.5 flex-none text-success"
            >
              <title>{t('production.savedLocally')}</title>
            </CircleCheck>
          )
        }
        onDownload={(document, entry, text) => {
          const version = entry?.version ?? document.version;
          const { downloadUrl: sourceUrl = '' } = document;
          setHasSaveFailed(false);
          setTarget({
            document,
            version,
            text,
            sourceUrl,
            fileName: planningDocumentFileName({ ...document, version }),
          });
        }}
        onRequestDelete={(document) => setDeletion({ document, state: 'asking' })}
        labels={{
          documents: t('agent.documents'),
          previous: ui('Show previous items'),
          next: ui('Show next items'),
          empty: t('agent.documentsEmpty'),
          loading: t('common.loading'),
          version: t('agent.documentVersion'),
          current: t('agent.currentVersion'),
          rename: t('agent.renameDocument'),
          name: t('agent.documentName'),
          save: t('common.save'),
          cancel: t('common.cancel'),
          download: t('agent.downloadDocument'),
          delete: t('agent.deleteDocument'),
          failed: t('agent.documentFailed'),
          retry: t('agent.documentRetry'),
        }}
      />
      <SaveDestinationDialog
        open={target !== null}
        onClose={() => !busy && setTarget(null)}
        title={t('agent.downloadDocument')}
        fileName={target?.fileName ?? ''}
        pluginWorkspaceAvailable={pluginWorkspaceAvailable}
        busy={busy}
        error={hasSaveFailed ? t('agent.documentFailed') : undefined}
        onBrowse={browse}
        onConfirm={({ destination }) => void confirmSave(destination)}
      />
      <ConfirmDialog
        open={deletion !== null}
        tone="danger"
        title={t('agent.deleteDocumentTitle')}
        message={[
          t('agent.deleteDocumentBody', { name: deletion?.document.name }),
          ...(deletion?.state === 'failed' ? [t('agent.documentFailed')] : []),
        ].join(' ')}
        confirmLabel={t('agent.deleteDocument')}
        busy={deletion?.state === 'running'}
        onConfirm={confirmDeletion}
        onCancel={() => setDeletion(null)}
      />
    </>
  );
}
