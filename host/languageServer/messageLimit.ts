import { Transform, type TransformCallback } from 'node:stream';

const MAX_HEADER_BYTES = 65_536;
const MAX_MESSAGE_BYTES = 2 ** 27;
const HEADER_END = '\r\n\r\n';

/** Passes on what a language server says, and fails at a message without an end: the reader would buffer all of it. */
export class MessageLimit extends Transform {
  /** The unfinished header. */
  private header = '';
  /** How much of the present message is still to come. */
  private missing = 0;

  override _transform(chunk: Buffer, _encoding: string, done: TransformCallback): void {
    try {
      this.follow(chunk);
      done(null, chunk);
    } catch (error) {
      done(error as Error);
    }
  }

  private follow(chunk: Buffer): void {
    for (let at = 0; at < chunk.length; ) {
      if (this.missing === 0) {
        const text = this.header + chunk.toString('latin1', at, at + MAX_HEADER_BYTES);
        const end = text.indexOf(HEADER_END);
        if (end < 0) {
          if (text.length >= MAX_HEADER_BYTES) throw new Error('The language server sends no messages.');
          this.header = text;
          return;
        }
        at += end + HEADER_END.length - this.header.length;
        this.header = '';
        this.missing = Number(/^content-length: *(\d+)/im.exec(text.slice(0, end))?.[1] ?? 0);
        if (this.missing > MAX_MESSAGE_BYTES) throw new Error('A message of the language server is too long.');
      }
      const taken = Math.min(this.missing, chunk.length - at);
      this.missing -= taken;
      at += taken;
    }
  }
}
