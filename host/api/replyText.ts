/** Far above every sound reply: a service that never ends one must not use up the computer's memory. */
const MAX_REPLY_BYTES = 2 ** 27;

/** The whole body as text. */
export async function replyText(reply: { body: AsyncIterable<Uint8Array> | null }): Promise<string> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  // Leaving the loop early gives up the connection.
  for await (const chunk of reply.body ?? []) {
    length += chunk.length;
    if (length > MAX_REPLY_BYTES) throw new Error('net::ERR_FILE_TOO_BIG');
    chunks.push(chunk);
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}
