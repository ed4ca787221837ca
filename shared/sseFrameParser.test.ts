import { describe, expect, it } from 'vitest';
import { type SseFrame, SseFrameParser } from './sseFrameParser';

const frame = (data: string, id: string | null = null, event?: string): SseFrame =>
  event ? { data, id, event } : { data, id };

describe('SseFrameParser', () => {
  it.each<[string, string, SseFrame[]]>([
    ['several frames, in order', 'data: a\n\ndata: b\n\n', [frame('a'), frame('b')]],
    ['one leading space dropped', 'data:x\n\ndata: x\n\ndata:  x\n\n', [frame('x'), frame('x'), frame(' x')]],
    ['data lines joined', 'data: a\ndata:\ndata: b\n\n', [frame('a\n\nb')]],
    ['CR LF line endings', 'id: 1\r\ndata: a\r\n\r\n', [frame('a', '1')]],
    ['a CR alone is text', 'data: a\rb\n\n', [frame('a\rb')]],
    ['the last id and event count', 'id: 1\nid: 2\nevent: x\nevent: y\ndata: a\n\n', [frame('a', '2', 'y')]],
    ['an empty id, an empty event', 'id:\nevent:\ndata: a\n\n', [frame('a', '')]],
    [
      'id and event end with their frame',
      'id: 1\nevent: x\ndata: a\n\ndata: b\n\n',
      [frame('a', '1', 'x'), frame('b')],
    ],
    ['frames without data', ': keep-alive\n\nid: 7\n\ndata:\n\ndata: a\n\n', [frame('a')]],
    ['unknown fields', 'retry: 5\ndata\n data: no\nDATA: no\ndata: a\n\n', [frame('a')]],
    ['an unfinished frame', 'data: a\n\ndata: b\n', [frame('a')]],
  ])('%s', (_what, text, expected) => {
    expect(new SseFrameParser().pushFrames(text)).toEqual(expected);
    const bitByBit = new SseFrameParser();
    expect([...text].flatMap((character) => bitByBit.pushFrames(character))).toEqual(expected);
  });

  it('answers a frame with the piece that completes it', () => {
    const parser = new SseFrameParser();
    expect([parser.push('data: a\r\n\r'), parser.push('\ndata: b')]).toEqual([[], ['a']]);
  });

  it('takes events of tens of megabytes, and gives up one that never ends', () => {
    const parser = new SseFrameParser();
    const piece = 'x'.repeat(5_000_000);
    parser.push('data: ');
    for (let count = 0; count < 5; count += 1) parser.push(piece);
    expect(parser.push('\n\n')[0]).toHaveLength(25_000_000);
    const endless = (text: string) => () => {
      for (let count = 0; count < 50; count += 1) parser.push(text);
    };
    expect(endless(piece)).toThrow('too long');
    expect(endless('data:\n'.repeat(1_000_000))).toThrow('too long');
  });
});
