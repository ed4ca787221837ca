const CONFLICT = /^<{7} .*\r?\n([\s\S]*?)(?:^\|{7}.*\r?\n[\s\S]*?)?^={7}\r?\n([\s\S]*?)^>{7} .*(?:\r?\n|$)/gm;

/** Both sides of a text in which git has left a merge conflict; else the text alone. */
export const mergeSides = (text: string): [string, ...string[]] =>
  text.includes('\n<<<<<<< ') ? [text.replace(CONFLICT, '$1'), text.replace(CONFLICT, '$2')] : [text];
