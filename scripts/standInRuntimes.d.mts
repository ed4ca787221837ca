/**
 * Writes substitute programs for missing runtimes; `lacking` names those left unreplaced.
 */
export function writeStandInRuntimes(resources: string): { standIns: string[]; lacking: string[] };
