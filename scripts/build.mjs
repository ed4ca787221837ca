// `npm run build`: everything that the application and the stand-in service run from, into build/ and dist/.
import { ensurePackages } from './prepare.mjs';

ensurePackages();
const { buildHost, buildPage, buildService } = await import('./buildSteps.mjs');
await Promise.all([buildPage(), buildHost(), buildService()]);
