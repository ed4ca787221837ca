import type { SpawnOptions } from 'node:child_process';
import { resolve } from 'node:path';
import type { WorkbenchLaunchResult, WorkbenchOps } from '../../shared/bridge';
import { type OpHandlers, textArg } from '../ops';
import { startProgram } from '../programs/startProgram';
import type { RuntimePaths } from '../runtimePaths';

const LAUNCH_OPTIONS: SpawnOptions = { detached: true, stdio: 'ignore', windowsHide: false };

/** Starts the separately built code workbench, which lives on when this application quits. */
export class CodeManager {
  private readonly runtimePaths: Pick<RuntimePaths, 'resolveCodeWorkbenchBinary'>;

  constructor(runtimePaths: Pick<RuntimePaths, 'resolveCodeWorkbenchBinary'>) {
    this.runtimePaths = runtimePaths;
  }

  readonly ops: OpHandlers<WorkbenchOps> = {
    launchWorkbench: ({ root }) => this.launch(textArg(root)),
    workbenchStatus: () => {
      const path = this.runtimePaths.resolveCodeWorkbenchBinary();
      return { available: path !== null, path };
    },
  };

  private launch(root: string): WorkbenchLaunchResult {
    const program = this.runtimePaths.resolveCodeWorkbenchBinary();
    if (!program) {
      return {
        launched: false,
        pid: null,
        error:
          'The code workbench has not been built. Run its build step and put the result into resources/quorvel-code.',
      };
    }
    const child = startProgram(program, root ? [resolve(root)] : [], LAUNCH_OPTIONS);
    child.on('error', (error) => console.error('The code workbench could not be started:', error));
    child.unref();
    return { launched: true, pid: child.pid ?? null };
  }
}
