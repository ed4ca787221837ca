// The host process, from its first line to the open window.
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { errorMessage } from '../shared/errorMessage';
import { findInstallation } from './installation';
import { resolveProductAddresses } from './productAddresses';
import { configureSmokeProfile } from './selfcheck/smokeProfile';
import { createChromiumShell } from './shell/chromiumShell';
import { showStartFailure } from './startFailure';

// The reader of a pipe may end before the application does.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

// An unexpected error costs one answer. To exit would cost people everything that isn't saved yet.
process.on('uncaughtException', (error) => console.error('Unexpected failure:', error));

const isHidden = process.argv.includes('--hidden');

async function startUp(): Promise<void> {
  const installation = findInstallation(dirname(fileURLToPath(import.meta.url)));
  const { packaged, resourcesDir } = installation;
  const shell = createChromiumShell({ ...installation, hidden: isHidden });
  const smokeDirectory = configureSmokeProfile(shell);
  const selfCheck = smokeDirectory !== null;
  const addresses = resolveProductAddresses({
    packaged,
    selfCheck,
    configFile: join(resourcesDir, 'product-config.json'),
    env: process.env,
  });
  // The browser takes longest: the rest of the program is loaded while it starts.
  const [, { openApplication }] = await Promise.all([shell.start({ selfCheck }), import('./application')]);
  await openApplication({ shell, addresses, smokeDirectory });
}

startUp().catch(async (failure: unknown) => {
  console.error('Quorvel Desktop could not start:', errorMessage(failure));
  const { locale } = new Intl.DateTimeFormat().resolvedOptions();
  if (!isHidden && !process.env.QUORVEL_SMOKE_TEST_DIR) await showStartFailure(failure, locale);
  process.exit(1);
});
