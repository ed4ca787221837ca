// The one entry for requests of the page: each is judged by its sender before anything of it is read, and then goes to
// the manager whose table holds the operation.
import {
  type AppEnvironment,
  BRIDGE_CHANNELS,
  type BridgeOps,
  DESKTOP_CAPABILITIES_CHANNEL,
  type DesktopCapabilities,
  type DroppedFileImportResult,
  type DroppedFilesImportRequest,
  IMPORT_DROPPED_FILES_CHANNEL,
  type IpcOpRequest,
} from '../shared/bridge';
import type { DroppedFilesImporter } from './fs/droppedFiles';
import { type OpHandlers, recordArg, textArg, type UntrustedArgs } from './ops';
import type { BridgeRequest, PageSender, Shell } from './shell/shell';
import { withOwnWords } from './systemErrors';

/** Every operation of every channel, with the manager's function that answers it. */
export type HostOps = { readonly [Channel in keyof BridgeOps]: OpHandlers<BridgeOps[Channel]> };

interface IpcHandlers {
  shell: Pick<Shell, 'handle' | 'version' | 'locale'>;
  isTrusted: (request: BridgeRequest) => boolean;
  ops: HostOps;
  /** Event streams of the page; they end before its requests are released. */
  streams: readonly { stopAll(): void }[];
  droppedFiles: Pick<DroppedFilesImporter, 'run'>;
}

type AnyHandler = (args: Record<string, unknown>, page: PageSender) => unknown;

export function registerIpcHandlers({ shell, isTrusted, ops, streams, droppedFiles }: IpcHandlers): void {
  const handle = (channel: string, answer: (payload: Record<string, unknown>, page: PageSender) => unknown) =>
    shell.handle(channel, async (request) => {
      if (!isTrusted(request)) throw new Error('Untrusted desktop IPC sender');
      try {
        return await answer(recordArg(request.payload), request.page);
      } catch (error) {
        throw withOwnWords(error);
      }
    });

  const handleOps = (channel: keyof BridgeOps, blocked: (op: string) => string, before?: (op: string) => void) => {
    const handlers = ops[channel] as unknown as Record<string, AnyHandler>;
    handle(channel, ({ op, args }: UntrustedArgs<IpcOpRequest>, page) => {
      const name = op === undefined || op === null ? '(missing)' : String(op);
      const handler = typeof op === 'string' && Object.hasOwn(handlers, op) ? handlers[op] : undefined;
      if (!handler) throw new Error(blocked(name));
      before?.(name);
      return handler(recordArg(args), page);
    });
  };

  handleOps(BRIDGE_CHANNELS.appUpdate, () => 'Blocked update operation');
  handle(
    DESKTOP_CAPABILITIES_CHANNEL,
    (): DesktopCapabilities => ({
      bridgeVersion: 1,
      appVersion: shell.version,
      capabilities: ['localProjects', 'files', 'terminal', 'code', 'paymentCallback'],
    }),
  );
  handle(
    IMPORT_DROPPED_FILES_CHANNEL,
    ({ sources, directory, root }: UntrustedArgs<DroppedFilesImportRequest>): Promise<DroppedFileImportResult[]> =>
      droppedFiles.run(sources, textArg(directory), textArg(root)),
  );
  handle(
    BRIDGE_CHANNELS.appEnvironment,
    (): AppEnvironment => ({
      os: process.platform,
      arch: process.arch,
      // Set by `npm start`. A packaged application tells its real version in the capabilities.
      app_version: process.env.npm_package_version || '0.1.0',
      desktop_shell: true,
      locale: shell.locale(),
    }),
  );
  handleOps(BRIDGE_CHANNELS.fs, (op) => `Blocked fs op: ${op}`);
  handleOps(BRIDGE_CHANNELS.code, (op) => `Blocked code op: ${op}`);
  handleOps(BRIDGE_CHANNELS.languageServer, (op) => `Blocked language-server op: ${op}`);
  handleOps(
    BRIDGE_CHANNELS.api,
    (op) => `Blocked api op: ${op}`,
    (op) => {
      if (op !== 'clearSession' && op !== 'releaseRequests') return;
      for (const stream of streams) stream.stopAll();
    },
  );
}
