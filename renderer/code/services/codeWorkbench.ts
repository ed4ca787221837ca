import { invokeCode } from '../../core/desktopBridge';
import type { CodeWorkbench } from '../model/codeServices';

export class DesktopCodeWorkbench implements CodeWorkbench {
  status() {
    return invokeCode('workbenchStatus');
  }

  async launch(root: string) {
    const { launched, error } = await invokeCode('launchWorkbench', { root });
    return { launched, error };
  }
}

export class UnavailableCodeWorkbench implements CodeWorkbench {
  async status() {
    return { available: false, path: null };
  }

  async launch() {
    return { launched: false, error: 'QUORVEL Code workbench is not available in this build.' };
  }
}
