import type { AppServices } from '../core/services';

interface Parts extends Pick<AppServices, 'scopedFs' | 'projects' | 'workChannels'> {
  useDesktop: boolean;
}

type CodeServices = Pick<
  AppServices,
  'codeWorkspaceState' | 'codeWorkbench' | 'languageServer' | 'codeGraph' | 'fileSystemForRoot' | 'terminalForRoot'
>;

/** What the code workbench needs of the machine. */
export function createCodeServices(_parts: Parts): CodeServices {
  const notBuilt = (): never => {
    throw new Error('Not built yet.');
  };
  return {
    codeWorkspaceState: { load: notBuilt, save: notBuilt },
    codeWorkbench: { status: notBuilt, launch: notBuilt },
    languageServer: { status: notBuilt, startSession: notBuilt, stopSession: notBuilt },
    codeGraph: { build: notBuilt, isCurrent: notBuilt, invalidate: notBuilt },
    fileSystemForRoot: notBuilt,
    terminalForRoot: notBuilt,
  };
}
