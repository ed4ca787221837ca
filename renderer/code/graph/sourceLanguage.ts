const LANGUAGE_BY_FILE_NAME: ReadonlyMap<string, string> = new Map([
  ['project.godot', 'godot-config'],
  ['package.json', 'json'],
  ['pyproject.toml', 'toml'],
  ['cargo.toml', 'toml'],
  ['go.mod', 'go-module'],
]);

const EXTENSIONS_BY_LANGUAGE = {
  csharp: 'cs',
  gdscript: 'gd',
  lua: 'lua',
  luau: 'luau',
  javascript: 'js jsx mjs cjs',
  typescript: 'ts tsx mts cts',
  python: 'py',
  java: 'java',
  kotlin: 'kt kts',
  go: 'go',
  rust: 'rs',
  c: 'c h',
  cpp: 'cc cpp cxx hpp',
  ruby: 'rb',
  php: 'php',
  swift: 'swift',
  json: 'json',
  yaml: 'yaml yml',
  toml: 'toml',
  xml: 'xml',
  html: 'html',
  css: 'css',
  scss: 'scss',
  vue: 'vue',
  svelte: 'svelte',
  'godot-scene': 'tscn scn',
};
const LANGUAGE_BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS_BY_LANGUAGE).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension) => [extension, language]),
  ),
);

/** Their files say nothing about the project's code. */
const DATA_LANGUAGES: ReadonlySet<string> = new Set(['json', 'yaml', 'toml', 'xml', 'html', 'css', 'scss']);

export function detectSourceLanguage(path: string): string | null {
  const name = path.split(/[\\/]/).at(-1)?.toLowerCase() ?? '';
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '';
  return LANGUAGE_BY_FILE_NAME.get(name) ?? LANGUAGE_BY_EXTENSION.get(extension) ?? null;
}

export function isAnalyzableLanguage(language: string | null): language is string {
  return language !== null && !DATA_LANGUAGES.has(language);
}
