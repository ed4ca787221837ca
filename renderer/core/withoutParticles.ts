/** Korean writes them without a space behind a name. */
const PARTICLES = /(?<=[a-z\d])(?:을|를|이|가|은|는|의|에|에서|에게|으?로|와|과|랑|하고|도|만|부터|까지|처럼|보다)+$/i;

/** An address or a file's name, as it stands in a sentence. */
export const withoutParticles = (word: string): string => word.replace(PARTICLES, '');
