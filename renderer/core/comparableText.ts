/** For searches that ignore case and Unicode form: names of files from a Mac may hold 한 in its parts. */
export const comparableText = (text: string): string => text.normalize().toLowerCase();
