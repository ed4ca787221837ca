/*
 * Asks the host for things through the page and checks both its answers and its refusals: retired
 * channels, files inside and outside the profile, a lost network, the payment callback and a
 * foreign document. Each check throws when it fails, so the result, whose fields are all `true`,
 * exists only after a full pass.
 */
import { join } from 'node:path';
import { CheckedPage, whileOffline } from './checkedPage';
import { demand, failureOf, type SelfCheck, userDataOf } from './selfCheck';

export interface NativeSmokeResult {
  retiredRuntimeChannelsRejected: true;
  fileRoundTrip: true;
  offlineFileSave: true;
  filesystemScope: true;
  paymentReturnAndCancellation: true;
  paymentInvalidStateRejected: true;
  secondaryDocumentRejected: true;
}

const RETIRED_CHANNELS = ['quorvel:viewport', 'quorvel:bake', 'quorvel:blender_runtime_check', 'quorvel:runtime'];
/**
 * Text beyond ASCII and a line break, so that a wrong encoding or a changed line end shows in the
 * comparison.
 */
const CONTENTS = 'QUORVEL local save / 한글\n';

/** The host's defences and its local services, asked as the page asks them. */
export async function runNativeSmoke(check: SelfCheck): Promise<NativeSmokeResult> {
  const { page, shell, folder } = check;
  for (const channel of RETIRED_CHANNELS) {
    const refusal = await failureOf(page.ask('invoke', channel, { op: 'getConfig', args: {} }));
    // An answer leaves `refusal` undefined, and an error with other words doesn't count either.
    demand(refusal?.includes('Blocked IPC channel'), `Retired native channel is still exposed: ${channel}`);
  }

  const path = userDataOf(check, 'smoke-project', 'asset.txt');
  const keeps = async (contents: string) => {
    await page.invoke('quorvel:fs', 'writeTextFile', { path, contents });
    return (await page.invoke('quorvel:fs', 'readTextFile', { path })).contents === contents;
  };
  demand(await keeps(CONTENTS), 'Native file round-trip failed.');
  await whileOffline(page, shell.session, async () => {
    const { diagnostic } = await page.invoke('quorvel:api', 'request', { method: 'GET', path: '/locales' });
    const isOffline = diagnostic?.networkCode === 'ERR_INTERNET_DISCONNECTED';
    demand(isOffline, 'The host still had a network when none was left.');
    // Other contents than before, since the file from the first round would otherwise pass for a
    // save that never happened.
    demand(await keeps(`${CONTENTS}offline`), 'Offline native save failed.');
  });

  const outside = page.invoke('quorvel:fs', 'readTextFile', { path: join(folder, 'outside-profile.txt') });
  // The words matter: a file that merely doesn't exist would fail as well, but prove nothing about
  // the scope.
  const refused = (await failureOf(outside))?.includes('Path is outside the allowed scope');
  demand(refused, 'Filesystem scope did not reject an ungranted path.');

  await checkPayment(page);
  await checkUntrustedDocument(check);
  return {
    retiredRuntimeChannelsRejected: true,
    fileRoundTrip: true,
    offlineFileSave: true,
    filesystemScope: true,
    paymentReturnAndCancellation: true,
    paymentInvalidStateRejected: true,
    secondaryDocumentRejected: true,
  };
}

async function checkPayment(page: CheckedPage): Promise<void> {
  const start = () => page.invoke('quorvel:api', 'startPaymentCallback', {});
  const cancel = () => page.invoke('quorvel:api', 'cancelPaymentCallback', {});
  const awaitResult = () => {
    const result = page.invoke('quorvel:api', 'waitPaymentCallback', {});
    // No unhandled rejection when another step fails first.
    result.catch(() => {});
    return result;
  };
  try {
    const { port, state } = await start();
    const comeBack = (state: string) =>
      fetch(`http://127.0.0.1:${port}/payment/callback?${new URLSearchParams({ state, code: 'SMOKE_CANCELLED' })}`);
    // Refusing a wrong state must not use up the listener: the right state comes to the same port
    // next.
    demand((await comeBack('incorrect-state')).status === 400, 'Payment callback accepted invalid state.');
    // Begun before the return is played, and awaited after it; awaiting here would block, as
    // nothing would have come back yet.
    const result = awaitResult();
    demand((await comeBack(state)).ok, 'Payment return listener failed.');
    demand((await result)?.code === 'SMOKE_CANCELLED', 'Payment result was lost.');

    await start();
    const cancelled = awaitResult();
    await cancel();
    // Null stands for a cancelled payment; a wait that rejects fails the check too.
    demand((await cancelled) === null, 'Payment cancellation failed.');
  } finally {
    // Also after a failure halfway, when a listener may still be open.
    await cancel();
  }
}

/** Another page, although it has the same bridge, may ask for nothing. */
async function checkUntrustedDocument({ shell }: SelfCheck): Promise<void> {
  const window = await shell.createWindow({ width: 800, height: 600, show: false, bridge: true, devTools: false });
  try {
    await window.load(`data:text/html,${encodeURIComponent('<main>Untrusted smoke document</main>')}`);
    const refusal = await failureOf(new CheckedPage(window).ask('capabilities'));
    demand(refusal?.includes('Untrusted'), 'Secondary document gained privileged IPC access.');
  } finally {
    window.close();
  }
}
