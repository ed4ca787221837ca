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
