const MODIFIERS: ReadonlySet<string> = new Set(
  'public private protected internal static virtual override async sealed partial'.split(' '),
);
/** What a declaration can hold before its parameters, and the signs behind it. */
const HEAD = /((?:[\p{L}\p{N}_<>,.?\s]|\[\])*)(?:([^\p{L}\p{N}_<>,.?\s]+)|$)/gu;
const IDENTIFIER = /^[\p{L}_][\p{L}\p{N}_]*$/u;

/**
 * Finds the methods of a C# file: a type and a name before a parenthesis, from the beginning of a line; in an indented
 * line a modifier comes first. It goes through the text once: one regular expression for all of it can take minutes.
 */
export function* findCSharpMethods(text: string): Generator<{ name: string; index: number }> {
  for (const { 1: head = '', 2: signs, index } of text.matchAll(HEAD)) {
    if (!signs?.startsWith('(')) continue;
    const [type, name] = [...head.matchAll(/\S+/g)].slice(-2);
    if (!type || !name || !IDENTIFIER.test(name[0])) continue;
    for (const { 1: indent = '', 2: word = '', index: line } of head.matchAll(/^([^\S\n]*)(\S+)/gm)) {
      // What stands right behind a sign begins no line.
      if (line === 0 && index > 0) continue;
      const start = line + indent.length;
      if (indent === '' ? start <= type.index : start < type.index && MODIFIERS.has(word)) {
        yield { name: name[0], index: index + name.index };
        break;
      }
    }
  }
}
