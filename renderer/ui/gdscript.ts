import type { createLowlight } from 'lowlight';

type Grammar = NonNullable<Parameters<typeof createLowlight>[0]>[string];

/** The language of most code that the agents write here; the highlighter doesn't come with it. */
export const gdscript: Grammar = (hljs) => ({
  name: 'GDScript',
  aliases: ['gd'],
  keywords: {
    keyword:
      'and as assert await break breakpoint class class_name const continue elif else enum extends for func if in is ' +
      'match not or pass return self signal static super var when while yield',
    literal: 'true false null PI TAU INF NAN',
    type: 'void bool int float String StringName NodePath Array Dictionary Callable Signal Variant Color',
    built_in: 'load preload print push_error push_warning range',
  },
  contains: [
    hljs.HASH_COMMENT_MODE,
    { scope: 'string', begin: /"""/, end: /"""/ },
    hljs.QUOTE_STRING_MODE,
    hljs.APOS_STRING_MODE,
    hljs.C_NUMBER_MODE,
    { scope: 'meta', match: /@\w+/ },
    { match: [/\b(?:func|signal|class|class_name|enum)/, /\s+/, /\w+/], scope: { 1: 'keyword', 3: 'title' } },
  ],
});
