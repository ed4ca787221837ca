/** For finding what people type, in any letter case, also in names of files from a Mac, which may hold 한 in its parts. */
export const comparableText = (text: string): string => text.normalize().toLowerCase();
