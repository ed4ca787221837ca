import { CopyMinus, FilePlus, FolderOpen, FolderPlus, RefreshCw } from 'lucide-react';
import type { MouseEvent } from 'react';
import { useTranslation } from '../../text';
import { IconButton } from '../../ui';

interface ExplorerHeaderProps {
  rootPath: string;
  busy: boolean;
  /** Something is being done to the files. */
  working: boolean;
  openFolderBusy?: boolean;
  openFolderError?: string | null;
  importStatus?: string | null;
  alerts: readonly string[];
  onRefresh?(): void;
  onOpenFolder?(): void;
  onNew(kind: 'file' | 'folder'): void;
  onCollapseAll(): void;
}

/** On a double click: the first click opens the name field, and the second would blur it, which creates the file. */
function keepNameField(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault();
}

/** The explorer's tools, where its folder lies, and what there is to say about it. */
export function ExplorerHeader({ rootPath, busy, working, alerts, onNew, ...props }: ExplorerHeaderProps) {
  const { t } = useTranslation();
  const { onRefresh, onOpenFolder } = props;
  return (
    <>
      <header className="explorer__head">
        <h2 className="truncate">{t('code.explorer')}</h2>
        <div className="explorer__tools">
          {onRefresh && (
            <IconButton label={t('code.explorerRefresh')} icon={<RefreshCw />} disabled={busy} onClick={onRefresh} />
          )}
          {onOpenFolder && (
            <IconButton
              label={t('code.openFolder')}
              icon={<FolderOpen />}
              disabled={busy || props.openFolderBusy}
              onClick={onOpenFolder}
            />
          )}
          <IconButton
            label={t('code.newFileAria')}
            title={t('code.newFile')}
            icon={<FilePlus />}
            disabled={busy}
            onMouseDown={keepNameField}
            onClick={() => onNew('file')}
          />
          <IconButton
            label={t('code.newFolderAria')}
            title={t('code.newFolder')}
            icon={<FolderPlus />}
            disabled={busy}
            onMouseDown={keepNameField}
            onClick={() => onNew('folder')}
          />
          <IconButton
            label={t('code.collapseFoldersAria')}
            title={t('code.collapseFolders')}
            icon={<CopyMinus />}
            disabled={busy}
            onClick={props.onCollapseAll}
          />
        </div>
      </header>
      <div className="explorer__root">
        <p title={rootPath}>
          <bdi>{rootPath}</bdi>
        </p>
        {working && <span className="explorer__working">{t('common.working')}</span>}
      </div>
      {props.openFolderError && (
        <p role="alert" className="explorer__alert">
          {props.openFolderError}
        </p>
      )}
      {props.importStatus && (
        <p role="status" className="explorer__status">
          {props.importStatus}
        </p>
      )}
      {alerts.map((alert) => (
        <p key={alert} role="alert" className="explorer__alert">
          {alert}
        </p>
      ))}
    </>
  );
}
