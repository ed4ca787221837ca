import { it } from 'vitest';
import { usualManner } from '../service/manner';

/** For what can't depend on how the service answers: where a file runs in both manners, this runs in the comfortable one. */
export const itOnce = it.skipIf(usualManner() === 'difficult');
