/*
 * Stops a listener from inside its own answer while another connection, which never sends a
 * request, is open, and expects the whole reply, then the end of that connection and a port that
 * refuses.
 */
import { connect } from 'node:net';
import { expect, it } from 'vitest';
import { LoopbackListener } from './loopbackListener';

it('finishes its answer when it is stopped, then closes every connection', async () => {
  const listener = new LoopbackListener(() => {
    listener.stop();
    return { status: 200, body: 'x'.repeat(1_000_000) };
  });
  const port = await listener.listen();
  // Browsers open connections ahead of need and keep them.
  const silent = connect(port, '127.0.0.1');
  await new Promise((resolve) => silent.once('connect', resolve));
  const ended = new Promise((resolve) => silent.once('close', resolve));
  const reply = await fetch(`http://127.0.0.1:${port}`);
  expect(await reply.text()).toHaveLength(1_000_000);
  // A socket that isn't read doesn't notice its end, so `close` would not come.
  silent.resume();
  await ended;
  await expect(fetch(`http://127.0.0.1:${port}`)).rejects.toThrow();
});
