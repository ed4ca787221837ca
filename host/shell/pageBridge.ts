import { errorMessage } from '../../shared/errorMessage';
import { toAppUrl } from './appAddress';
import { encodeMessage, readRequest } from './bridgeCodec';
import type { BridgeServer } from './bridgeServer';
import type { DevToolsClient } from './devtoolsPipe';
import { PageSocket } from './pageSocket';
import { FILE_PATH_CHANNEL, HOST_BINDING, ISOLATED_WORLD, SETTLE_CHANNEL, type WorldMessage } from './pageWorlds';
import type { BridgeRequest, PageSender } from './shell';

export type Answers = ReadonlyMap<string, (request: BridgeRequest) => unknown>;

/** A page that hangs is not waited for any longer. */
const SETTLE_MS = 2_000;

/** One document's isolated world, and the road to it. */
interface BridgeDocument {
  contextId: number;
  frameId: string;
  revoke?: () => void;
  socket?: PageSocket;
  /** Messages have come through the socket, and the page hasn't given it up since. */
  usesSocket?: boolean;
  /** The id of the last request received, by which duplicates are known. */
  lastId: number;
  onSettled?: () => void;
  /** What is to be sent once the document has its socket, or knows that it gets none. */
  unsent?: Message[] | undefined;
}

interface Message {
  bytes: Uint8Array;
  isAnswer: boolean;
}

interface PageBridgeOptions {
  devtools: DevToolsClient;
  server: BridgeServer;
  answers: Answers;
  page: PageSender;
  topFrameId: string;
  /** The address of the document that a frame shows, as the browser has it. */
  documentUrl(frameId: string): string;
  /** The document in the top frame is gone. */
  onTopGone(): void;
  onNavigate(url: string): void;
  onOpenWindow(url: string): void;
}

/** The host's end of the bridge for all documents that one window shows, one after another. */
export class PageBridge {
  private readonly options: PageBridgeOptions;
  private readonly documents = new Map<number, BridgeDocument>();

  constructor(options: PageBridgeOptions) {
    this.options = options;
    const { devtools } = options;
    devtools.on<{ context: { id: number; name: string; auxData: { frameId: string } } }>(
      'Runtime.executionContextCreated',
      ({ context: { id, name, auxData } }) => {
        if (name === ISOLATED_WORLD) this.documents.set(id, { contextId: id, frameId: auxData.frameId, lastId: 0 });
      },
    );
    devtools.on<{ executionContextId: number }>('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.forget(executionContextId),
    );
    devtools.on('Runtime.executionContextsCleared', () => this.close());
    devtools.on<{ name: string; payload: string; executionContextId: number }>(
      'Runtime.bindingCalled',
      ({ name, payload, executionContextId }) => {
        const document = this.documents.get(executionContextId);
        if (name === HOST_BINDING && document) this.hear(document, JSON.parse(payload) as WorldMessage);
      },
    );
  }

  /** Reaches the document in the top frame; there is none between two documents. */
  send(channel: string, payload: unknown): void {
    for (const document of this.documents.values())
      if (this.isTop(document)) this.post(document, { bytes: encodeMessage([channel, payload]), isAnswer: false });
  }

  /** Settles at once unless the page is far behind with reading. */
  async caughtUp(): Promise<void> {
    for (const document of this.documents.values()) if (this.isTop(document)) await document.socket?.caughtUp();
  }

  /** What the document in the top frame has asked for so far has arrived: it may go. */
  async settle(): Promise<void> {
    for (const document of this.documents.values()) {
      // Through DevTools nothing can be under way, and while a new document is awaited the old one hears nothing there.
      if (!this.isTop(document) || !document.usesSocket) continue;
      await new Promise<void>((resolve) => {
        document.onSettled = resolve;
        this.post(document, { bytes: encodeMessage([SETTLE_CHANNEL]), isAnswer: false });
        setTimeout(resolve, SETTLE_MS);
      });
    }
  }

  close(): void {
    for (const contextId of [...this.documents.keys()]) this.forget(contextId);
  }

  private isTop = (document: BridgeDocument) => document.frameId === this.options.topFrameId;

  private forget(contextId: number): void {
    const document = this.documents.get(contextId);
    this.documents.delete(contextId);
    document?.revoke?.();
    document?.socket?.close();
    document?.onSettled?.();
    if (document && this.isTop(document)) this.options.onTopGone();
  }

  private hear(document: BridgeDocument, message: WorldMessage): void {
    switch (message.kind) {
      case 'hello':
        this.connect(document);
        break;
      case 'noSocket':
        document.usesSocket = false;
        this.flush(document);
        for (const bytes of document.socket?.takeUnreadAnswers() ?? []) this.post(document, { bytes, isAnswer: true });
        this.call(document, 'resume', document.lastId);
        break;
      case 'data':
        this.receive(document, Buffer.from(message.base64, 'base64'));
        break;
      case 'settled':
        document.onSettled?.();
        break;
      case 'navigate':
        this.options.onNavigate(message.url);
        break;
      case 'openWindow':
        this.options.onOpenWindow(message.url);
        break;
    }
  }

  private connect(document: BridgeDocument): void {
    document.unsent = [];
    const { origin } = new URL(this.options.documentUrl(document.frameId) || 'about:blank');
    if (origin === 'null') {
      // Local files and inline documents may open no connection.
      this.call(document, 'connect', null);
      return;
    }
    const { address, revoke } = this.options.server.invite({
      origin,
      accept: (socket) => {
        document.socket = new PageSocket(socket);
        document.usesSocket = true;
        socket.on('message', (data: Buffer) => {
          document.usesSocket = true;
          // An empty message is a ping, and is sent back.
          if (data.length === 0) socket.send(data);
          else this.receive(document, data);
        });
        this.flush(document);
      },
    });
    document.revoke = revoke;
    this.call(document, 'connect', address);
  }

  private flush(document: BridgeDocument): void {
    const unsent = document.unsent ?? [];
    document.unsent = undefined;
    for (const message of unsent) this.post(document, message);
  }

  private post(document: BridgeDocument, message: Message): void {
    const { bytes, isAnswer } = message;
    if (document.unsent) document.unsent.push(message);
    else if (document.usesSocket) document.socket?.send(bytes, isAnswer);
    else this.call(document, 'receive', Buffer.from(bytes).toString('base64'));
  }

  private call(
    document: BridgeDocument,
    member: 'connect' | 'receive' | 'resume',
    argument: string | number | null,
  ): void {
    this.options.devtools.tell('Runtime.callFunctionOn', {
      functionDeclaration: `function (argument) { bridgeEnd.${member}(argument); }`,
      arguments: [{ value: argument }],
      executionContextId: document.contextId,
    });
  }

  private receive(document: BridgeDocument, bytes: Uint8Array): void {
    // Stale: the message's document has gone.
    if (this.documents.get(document.contextId) !== document) return;
    const message = readRequest(bytes);
    if (!message) return;
    const { id, channel, payload } = message;
    // A duplicate: the page resends requests when it changes the transport.
    if (id <= document.lastId) return;
    document.lastId = id;
    // The sender is noted now: the window may show another document by the time of the answer.
    const request: BridgeRequest = {
      page: this.options.page,
      topFrame: this.isTop(document),
      documentUrl: toAppUrl(this.options.documentUrl(document.frameId)),
      get payload() {
        return payload();
      },
    };
    this.answer(document, channel, request)
      .then((result) => encodeMessage([id, true, result]))
      .catch((error: unknown) => encodeMessage([id, false, errorMessage(error)]))
      .then((bytes) => this.post(document, { bytes, isAnswer: true }))
      .catch((error: unknown) => console.warn('A reply could not be sent to the page.', error));
  }

  private async answer(document: BridgeDocument, channel: string, request: BridgeRequest): Promise<unknown> {
    if (channel === SETTLE_CHANNEL) return undefined;
    if (channel === FILE_PATH_CHANNEL) return this.filePath(document, request.payload as number);
    const answer = this.options.answers.get(channel);
    if (!answer) throw new Error(`Nothing answers on ${channel}`);
    return answer(request);
  }

  /** The browser knows the path of a file that the user picked or dropped, and none for one that a script made. */
  private async filePath(document: BridgeDocument, fileId: number): Promise<string> {
    const { devtools } = this.options;
    const { result } = await devtools.send<{ result: { objectId?: string } }>('Runtime.callFunctionOn', {
      functionDeclaration: 'function (id) { return bridgeEnd.takeFile(id); }',
      arguments: [{ value: fileId }],
      executionContextId: document.contextId,
    });
    if (!result.objectId) return '';
    const { path } = await devtools.send<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId });
    devtools.tell('Runtime.releaseObject', { objectId: result.objectId });
    return path;
  }
}
