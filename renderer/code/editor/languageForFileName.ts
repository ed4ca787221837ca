const EXTENSIONS = {
  csharp: 'cs',
  typescript: 'ts tsx',
  javascript: 'js jsx mjs cjs',
  json: 'json jsonc',
  markdown: 'md markdown',
  python: 'py',
  gdscript: 'gd',
  lua: 'lua luau',
  html: 'html htm',
  css: 'css',
  scss: 'scss',
  less: 'less',
  yaml: 'yml yaml',
  xml: 'xml',
  ini: 'toml ini',
  shell: 'sh bash',
  bat: 'bat',
  powershell: 'ps1',
  sql: 'sql',
};

const languages = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension) => [extension, language] as const),
  ),
);

/** The editor's id of the language that a file is written in. */
export function languageForFileName(name: string): string {
  const [, extension = ''] = /\.([^.]*)$/.exec(name.toLowerCase()) ?? [];
  return languages.get(extension) ?? 'plaintext';
}
