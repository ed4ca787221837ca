export interface SseFrame {
  /** Never empty. */
  data: string;
  /** null when the frame had no `id` line. */
  id: string | null;
  event?: string;
}

/** Far above every sound frame: a stream that never ends one must not use up the computer's memory. */
const MAX_FRAME_CHARS = 2 ** 26;

/** Cuts the text of a server-sent event stream into frames, however the text is split into pieces. */
export class SseFrameParser {
  /** The unfinished last line. */
  private line = '';
  private data: string[] = [];
  private id: string | null = null;
  private event = '';
  /** What the unfinished frame holds so far. */
  private length = 0;

  /** Takes the next piece and answers the frames that it completes. */
  pushFrames(chunk: string): SseFrame[] {
    const frames: SseFrame[] = [];
    const pieces = chunk.split('\n');
    const unfinished = pieces.pop() ?? '';
    for (const piece of pieces) {
      const line = this.line + piece;
      this.line = '';
      const frame = this.takeLine(line.endsWith('\r') ? line.slice(0, -1) : line);
      if (frame) frames.push(frame);
    }
    this.line += unfinished;
    if (this.length + this.line.length > MAX_FRAME_CHARS) throw new Error('An event of the stream is too long.');
    return frames;
  }

  /** As `pushFrames`, for streams whose frames are nothing but data. */
  push(chunk: string): string[] {
    return this.pushFrames(chunk).map(({ data }) => data);
  }

  private takeLine(line: string): SseFrame | null {
    if (line === '') return this.endFrame();
    // An empty line costs memory too.
    this.length += line.length + 1;
    if (line.startsWith('data:')) this.data.push(fieldValue(line, 'data:'));
    else if (line.startsWith('id:')) this.id = fieldValue(line, 'id:');
    else if (line.startsWith('event:')) this.event = fieldValue(line, 'event:');
    return null;
  }

  private endFrame(): SseFrame | null {
    const data = this.data.join('\n');
    const frame = { data, id: this.id, ...(this.event && { event: this.event }) };
    this.data = [];
    this.id = null;
    this.event = '';
    this.length = 0;
    return data ? frame : null;
  }
}

function fieldValue(line: string, field: string): string {
  const value = line.slice(field.length);
  return value.startsWith(' ') ? value.slice(1) : value;
}
