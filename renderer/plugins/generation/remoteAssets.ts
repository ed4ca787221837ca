/** Reads files where the service has put them. */
export interface RemoteAssets {
  readArrayBuffer(url: string): Promise<ArrayBuffer>;
  readBlob(url: string): Promise<Blob>;
}

/** Asks from the page itself: such addresses need no session. */
export class RemoteAssetFetcher implements RemoteAssets {
  async readArrayBuffer(url: string): Promise<ArrayBuffer> {
    return (await fetchFile(url)).arrayBuffer();
  }

  async readBlob(url: string): Promise<Blob> {
    return (await fetchFile(url)).blob();
  }
}

async function fetchFile(url: string): Promise<Response> {
  const reply = await fetch(url);
  if (!reply.ok) throw new Error(`Fetch failed (${reply.status})`);
  return reply;
}
