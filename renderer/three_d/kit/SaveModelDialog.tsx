import { useState } from 'react';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import type { PersistArtifactRequest } from '../../projects/model/projectServices';
import { useProjectArtifactSave } from '../../projects/results/useProjectArtifactSave';
import { SaveDestinationDialog } from '../../projects/screens/dialogs/SaveDestinationDialog';
import { failureText } from '../../ui';

interface SaveModelDialogProps
  extends PluginWorkspaceProps,
    Pick<PersistArtifactRequest, 'fileName' | 'label' | 'metadata'> {
  title: string;
  formats: readonly string[];
  busy?: boolean;
  /** In place of the failure's own words. */
  failureMessage?: string;
  /** The address that the file comes from; null where it can't be had. */
  findSource(): Promise<string | null>;
  /** Whether the project has the file already. Nobody wants it there twice. */
  isSaved?(sourceUrl: string): Promise<boolean>;
  onClose(): void;
}

/** Asks where a model goes and saves it there. After a failure it stays, so that it can be tried again. */
export function SaveModelDialog({
  channel,
  plugin,
  title,
  formats,
  busy = false,
  failureMessage,
  findSource,
  isSaved,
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
          const sourceUrl = await findSource();
          if (sourceUrl !== null && destination.kind !== 'custom' && (await isSaved?.(sourceUrl))) {
            onClose();
            return;
          }
          const saved =
            sourceUrl !== null &&
            (await files.save({ ...file, fieldKey: 'model', kind: 'model3d', sourceUrl, destination }));
          if (!saved || saved.writtenPath === null) throw new Error('File was not saved');
          onClose();
        } catch (error) {
          console.warn('Could not save the model.', error);
          setFailure(failureMessage ?? failureText(error));
        } finally {
          setSaving(false);
        }
      }}
    />
  );
}
