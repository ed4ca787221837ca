import { useTranslation } from '../../text';
import { FailureState } from '../../ui';
import { isAtOrBelow } from '../model/files/paths';
import { type SetAsideEntries, setAsideStore } from '../model/setAsideStore';

interface SetAsideNoticeProps {
  list: SetAsideEntries['list'];
  /** Only what lies in this folder. */
  folder?: string;
}

/** Says what is missing from a list because it could not be read, and where it is. */
export function SetAsideNotice({ list, folder }: SetAsideNoticeProps) {
  const { t } = useTranslation();
  const { found, dismiss } = setAsideStore();
  const shown = found.filter((entries) => entries.list === list && (!folder || isAtOrBelow(entries.path, folder)));
  return shown.map(({ copy }) => (
    <FailureState
      key={copy}
      layout="inline"
      message={t('projects.setAside', { file: copy })}
      retryLabel={t('common.dismiss')}
      onRetry={() => dismiss(copy)}
    />
  ));
}
