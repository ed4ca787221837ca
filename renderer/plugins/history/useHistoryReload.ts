import { useEffect, useEffectEvent } from 'react';
import { mediaHistoryRevisionStore } from '../../projects/model/revisionStores';

/** Calls back after every change of a history in a project, whoever made it. */
export function useHistoryReload(reload: () => void): void {
  const onChange = useEffectEvent(reload);
  useEffect(() => mediaHistoryRevisionStore.subscribe(() => onChange()), []);
}
