const CONFLICT = /^<{7} .*\r?\n([\s\S]*?)(?:^\|{7}.*\r?\n[\s\S]*?)?^={7}\r?\n([\s\S]*?)^>{7} .*(?:\r?\n|$)/gm;

/** Both sides of a text in which git has left a merge conflict; else the text alone. */
export const mergeSides = (text: string): [string, ...string[]] =>
  text.includes('\n<<<<<<< ') ? [text.replace(CONFLICT, '$1'), text.replace(CONFLICT, '$2')] : [text];

/** Reads a JSON record. In a merge conflict its first side counts: two versions of one record can't be joined. */
export const parseRecord = (text: string) => JSON.parse(mergeSides(text)[0]);
