/** Carries the page's end of the port into the isolated world, before any script of the page runs. */
export const BRIDGE_PORT_EVENT = 'quorvel-bridge-port';

/** From the page; answered by [id, succeeded, result or message]. Events come as [channel, payload]. */
export type PageCall = [
  id: number,
  member: 'invoke' | 'getCapabilities' | 'importDroppedFiles' | 'registerUpload',
  args: unknown[],
];
