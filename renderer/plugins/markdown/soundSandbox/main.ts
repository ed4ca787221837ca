// The script of sound-sandbox.html: a page without an origin, storage or network, in which generated sound code runs.
import { isMemoryFull, limitBuffers } from './memoryLimit';
import type { SandboxAnswer, SandboxRequest } from './messages';
import { createSoundCodeRunner, type SynthesisLibrary } from './soundCodeRunner';

declare global {
  var Tone: SynthesisLibrary;
}

// WebRTC is the one way out that no content security policy closes.
for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(globalThis, name);

limitBuffers();

const runSoundCode = createSoundCodeRunner(
  () =>
    new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.src = 'sound-library.js';
      script.onload = () => resolve(globalThis.Tone);
      script.onerror = () => reject(new Error('The synthesis library could not be loaded.'));
      document.head.append(script);
    }),
);

const application = window.top;

window.addEventListener('message', async ({ source, origin, data }: MessageEvent<SandboxRequest>) => {
  if (!application || source !== application) return;
  const answer: SandboxAnswer = { id: data.id };
  try {
    if (data.code !== undefined) await runSoundCode(data.code);
  } catch (error) {
    answer.error = String(error);
  }
  answer.isFull = isMemoryFull();
  application.postMessage(answer, origin);
});
