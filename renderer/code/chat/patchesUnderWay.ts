/** The ids of the messages whose patches are being applied now, also by a workbench that has been left. */
export const patchesUnderWay = new Set<string>();
