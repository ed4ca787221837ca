const CONFLICT = /^<{7} .*\n([\s\S]*?)(?:^\|{7}.*\n[\s\S]*?)?^={7}\r?\n([\s\S]*?)^>{7} .*(?:\n|$)/gm;

/** A text as each of two people had it, when git has left both in the file for somebody to choose; else the text alone. */
export const mergeSides = (text: string): [string, ...string[]] =>
  text.includes('\n<<<<<<< ') ? [text.replace(CONFLICT, '$1'), text.replace(CONFLICT, '$2')] : [text];
