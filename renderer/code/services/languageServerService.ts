/*
 * Starts, stops and queries language servers through the desktop host. Starting and stopping build
 * the session key with the same function, so the project and plugin type are enough to stop a
 * session.
 */
import type { LanguageServerStartResult, LanguageServerStatus } from '../../../shared/bridge';
import { invokeLanguageServer } from '../../core/desktopBridge';
import type { LanguageServerService, LanguageSession } from '../model/codeServices';

const keyOf = ({ projectId, pluginType }: Pick<LanguageSession, 'projectId' | 'pluginType'>) =>
  `${projectId}:${pluginType}`;

export class DesktopLanguageServerService implements LanguageServerService {
  status(): Promise<LanguageServerStatus> {
    return invokeLanguageServer('status');
  }

  startSession(session: LanguageSession): Promise<LanguageServerStartResult> {
    const { serverId, rootPath, pluginType, activeFilePath } = session;
    // Without an `activeFilePath`, the spread adds nothing and the request lacks that property
    // altogether.
    return invokeLanguageServer('start', {
      sessionKey: keyOf(session),
      serverId,
      rootPath,
      pluginType,
      ...(activeFilePath && { activeFilePath }),
    });
  }

  async stopSession(session: Pick<LanguageSession, 'projectId' | 'pluginType'>): Promise<void> {
    await invokeLanguageServer('stop', { sessionKey: keyOf(session) });
  }
}
