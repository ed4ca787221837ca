import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from '../../../text';
import { Button, FormModal } from '../../../ui';
import type { PersistDestination } from '../../model/projectServices';

interface DialogProps {
  onClose: () => void;
  title: string;
  fileName: string;
  /** What the project calls the file, where that differs. */
  keptName?: string;
  /** The first is what the file is saved as. */
  formats?: readonly string[];
  /** Whether the project has a folder of its own for the results. */
  pluginWorkspaceAvailable: boolean;
  busy: boolean;
  error?: string;
  /** Asks for a folder; null when the user cancels. */
  onBrowse: () => Promise<string | null>;
  onConfirm: (confirmation: { destination: PersistDestination; format?: string }) => void;
}

/** Asks where a file goes: into the project, or into a folder that the user picks. */
export function SaveDestinationDialog({ open, ...dialog }: DialogProps & { open: boolean }) {
  // Mounted anew, so that every opening starts with a fresh state.
  return open ? <OpenDialog {...dialog} /> : null;
}

function OpenDialog({
  onClose,
  title,
  fileName,
  keptName = fileName,
  formats,
  pluginWorkspaceAvailable,
  busy,
  error,
  onBrowse,
  onConfirm,
}: DialogProps) {
  const { t } = useTranslation();
  const labelId = useId();
  const [folder, setFolder] = useState<string | null>(null);
  const [wantsFolder, setWantsFolder] = useState(false);
  const isCustom = wantsFolder || !pluginWorkspaceAvailable;

  const browse = async () => {
    const picked = await onBrowse();
    if (picked === null) return;
    setFolder(picked);
    setWantsFolder(true);
  };
  const confirm = () =>
    onConfirm({
      destination: isCustom ? { kind: 'custom', dir: folder ?? undefined } : { kind: 'plugin' },
      format: formats?.[0],
    });

  return (
    <FormModal
      open
      onClose={onClose}
      busy={busy}
      title={title}
      subtitle={isCustom ? fileName : keptName}
      size="compact"
      footer={
        <>
          <Button variant="subtle" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button disabled={busy || (isCustom && !folder)} onClick={confirm}>
            {t(busy ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <div role="radiogroup" aria-labelledby={labelId} className="flex flex-col gap-2">
        {error && (
          <p role="alert" className="text-danger">
            {error}
          </p>
        )}
        <span id={labelId} className="text-caption text-muted">
          {t('production.destination')}
        </span>
        <Option checked={!isCustom} disabled={!pluginWorkspaceAvailable} onChoose={() => setWantsFolder(false)}>
          {t('production.thisWorkChannelFolder')}
          {!pluginWorkspaceAvailable && t('production.localProjectsOnly')}
        </Option>
        <Option checked={isCustom} onChoose={() => setWantsFolder(true)}>
          {t('production.chooseFolder')}
        </Option>
        {isCustom && (
          <div className="flex items-center gap-3 pt-1">
            <Button variant="subtle" size="sm" disabled={busy} onClick={browse}>
              {t('production.browse')}
            </Button>
            <span title={folder ?? undefined} className="truncate text-label text-muted">
              {folder ?? t('production.noFolderSelected')}
            </span>
          </div>
        )}
      </div>
    </FormModal>
  );
}

interface OptionProps {
  checked: boolean;
  disabled?: boolean;
  onChoose: () => void;
  children?: ReactNode;
}

function Option({ checked, disabled, onChoose, children }: OptionProps) {
  return (
    <label className="flex items-center gap-3 rounded-xl border border-line px-3 py-2.5 transition-colors has-checked:border-accent has-checked:bg-accent-soft has-enabled:hover:border-line-strong has-disabled:text-subtle">
      <input type="radio" name="save-dest" checked={checked} disabled={disabled} onChange={onChoose} />
      <span>{children}</span>
    </label>
  );
}
