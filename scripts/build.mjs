import { ensurePackages } from './prepare.mjs';

ensurePackages();
const { buildHost, buildPage, buildService } = await import('./buildSteps.mjs');
await Promise.all([buildPage(), buildHost(), buildService()]);
