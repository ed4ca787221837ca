import { useMutation, useQuery } from '@tanstack/react-query';
import { BRIDGE_CHANNELS } from '../../../shared/bridge';
import { invokeDesktop } from '../../core/desktopBridge';

/** The newer version of the application, where there is one. The host asks for it once while it runs. */
export function useAppUpdate() {
  const { data: update } = useQuery({
    queryKey: ['desktop-app-update'],
    queryFn: () => invokeDesktop(BRIDGE_CHANNELS.appUpdate, { op: 'get' }),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  const download = useMutation({ mutationFn: () => invokeDesktop(BRIDGE_CHANNELS.appUpdate, { op: 'open' }) });
  return { update, download };
}
