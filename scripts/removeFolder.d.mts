/**
 * Deletes the folder with its contents; rejects if repeated tries fail.
 */
export function removeFolder(folder: string): Promise<void>;
