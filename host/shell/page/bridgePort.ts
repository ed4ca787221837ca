// How the page's own world and the isolated one speak to each other, before and after any script of the page has run.

/** Carries the page's end of the port into the isolated world. */
export const BRIDGE_PORT_EVENT = 'quorvel-bridge-port';
/**
 * Carries a `PageCall` in its detail. Unlike a message on the port it is there at once, also when the page is just being
 * left. Whoever takes it prevents its default.
 */
export const BRIDGE_CALL_EVENT = 'quorvel-bridge-call';

/** Answered on the port by [id, succeeded, result or message]. Events come there as [channel, payload]. */
export type PageCall = [
  id: number,
  member: 'invoke' | 'getCapabilities' | 'importDroppedFiles' | 'registerUpload',
  args: unknown[],
];
