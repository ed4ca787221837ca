// What the host and the scripts in its pages (page/) must agree on, besides the messages of bridgeCodec.ts.

/** The world that holds the bridge's inner end. The page can't reach it. */
export const ISOLATED_WORLD = 'quorvel-bridge';
/** The function by which that world speaks to the host through DevTools. */
export const HOST_BINDING = 'quorvelHost';

/** The socket closes at a longer message, and with it every request that waits for its answer. */
export const MAX_MESSAGE_BYTES = 2 ** 30;

/** Put before both scripts. */
export interface WindowSettings {
  bridge: boolean;
  devTools: boolean;
  guardsNavigation: boolean;
  refusesWindows: boolean;
}

export type WorldMessage =
  /** The document asks for its socket. */
  | { kind: 'hello' }
  /** The document can't open a socket: everything goes through DevTools, the slower fallback. */
  | { kind: 'noSocket' }
  | { kind: 'data'; base64: string }
  /** None of the document's requests is under way any more, nor will be. */
  | { kind: 'settled' }
  /** A navigation that no request interception sees: another scheme than http(s). */
  | { kind: 'navigate'; url: string }
  | { kind: 'openWindow'; url: string };

/** What the host calls in the isolated world. */
export interface BridgeEnd {
  connect(address: string | null): void;
  receive(base64: string): void;
  /** The document's socket is given up: requests after this one go through DevTools, again if need be. */
  resume(lastId: number): void;
  takeFile(id: number): File | undefined;
}

/** Asks for the disk path of a file object; answered by the shell itself. */
export const FILE_PATH_CHANNEL = 'shell:file_path';
/** An event that asks the isolated world to settle, and the request by which it learns that the host has heard it all. */
export const SETTLE_CHANNEL = 'shell:settle';
