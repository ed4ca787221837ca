/** The checksum of every file of a package, by its path with "/". */
export function packageFiles(folder: string): Promise<Record<string, string>>;
