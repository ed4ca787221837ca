import { useState } from 'react';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import type { PersistArtifactRequest } from '../../projects/model/projectServices';
import { useProjectArtifactSave } from '../../projects/results/useProjectArtifactSave';
import { SaveDestinationDialog } from '../../projects/screens/dialogs/SaveDestinationDialog';
import { failureText } from '../../ui';

type ModelSource = Pick<PersistArtifactRequest, 'sourceUrl' | 'sourcePath'>;

interface SaveModelDialogProps
  extends PluginWorkspaceProps,
    Pick<PersistArtifactRequest, 'fileName' | 'label' | 'metadata'> {
  title: string;
  /** What the project calls the file, where that differs. */
  keptName?: string;
  formats: readonly string[];
  busy?: boolean;
  /** Comes before the failure's own words. */
  failureMessage?: string;
  findSource(): Promise<ModelSource>;
  /** How the project keeps the model; absent where it is a file like any other. */
  keepInProject?(source: ModelSource): Promise<void>;
  onClose(): void;
}

/** Asks where a model goes and saves it there. After a failure it stays, so that it can be tried again. */
export function SaveModelDialog({
  channel,
  plugin,
  title,
  keptName,
  formats,
  busy = false,
  failureMessage = '',
  findSource,
  keepInProject,
  onClose,
  ...file
}: SaveModelDialogProps) {
  const files = useProjectArtifactSave(channel, plugin);
  const [saving, setSaving] = useState(false);
  const [failure, setFailure] = useState<string>();
  return (
    <SaveDestinationDialog
      open
      title={title}
      fileName={file.fileName}
      keptName={keptName}
      formats={formats}
      pluginWorkspaceAvailable={files.pluginWorkspaceAvailable}
      busy={files.busy || saving || busy}
      error={failure}
      onBrowse={files.browse}
      onClose={() => {
        if (!saving) onClose();
      }}
      onConfirm={async ({ destination }) => {
        if (saving) return;
        setSaving(true);
        setFailure(undefined);
        try {
          const source = await findSource();
          if (destination.kind === 'plugin' && keepInProject) await keepInProject(source);
          else {
            const saved = await files.save({ ...file, ...source, fieldKey: 'model', kind: 'model3d', destination });
            if (!saved || saved.writtenPath === null) throw new Error('File was not saved.');
          }
          onClose();
        } catch (error) {
          console.warn('Could not save the model.', error);
          setFailure(`${failureMessage} ${failureText(error)}`.trim());
        } finally {
          setSaving(false);
        }
      }}
    />
  );
}
