// Finds out what a source file declares and what it refers to, with patterns for each language. They are cheap, and
// good enough for an overview. Each takes linear time: no two neighbouring parts match the same characters.
import type { CodeSymbol, CodeSymbolKind } from '../model/projectCodeGraph';
import { findCSharpMethods } from './csharpMethods';
import type { SourceAnalysis, SourceReference } from './sourceAnalysis';
import { detectSourceLanguage } from './sourceLanguage';

const MAX_SYMBOLS = 100;
const MAX_REFERENCES = 500;

/** "ID" stands for an identifier, "RES" for a path that Godot names from the project's root. */
function pattern(source: string, identifier = String.raw`[\p{L}_][\p{L}\p{N}_]*`): RegExp {
  const resource = String.raw`"res:\/\/([^"\n]+)"`;
  return new RegExp(source.replaceAll('RES', resource).replaceAll('ID', identifier), 'gmu');
}

type Found = { name: string; index: number };
type SymbolRule = readonly [CodeSymbolKind, (text: string) => Iterable<Found>];

/** The first group is the name. */
function symbols(kind: CodeSymbolKind, source: string, identifier?: string): SymbolRule {
  const expression = pattern(source, identifier);
  return [kind, (text) => Array.from(text.matchAll(expression), ({ 1: name = '', index }) => ({ name, index }))];
}

type ReferenceRule = (text: string) => SourceReference[];

/** The first group is the target. */
function references(
  type: string,
  resolution: SourceReference['resolution'],
  source: string,
  identifier?: string,
): ReferenceRule {
  const expression = pattern(source, identifier);
  return (text) =>
    Array.from(text.matchAll(expression), ({ 1: target = '' }) => {
      const reference = { type, target: target.trim(), resolution };
      return resolution === 'module' ? { ...reference, external: !target.startsWith('.') } : reference;
    });
}

interface LanguageRules {
  symbols: readonly SymbolRule[];
  references?: readonly ReferenceRule[];
  /** What the file needs from outside the project. */
  dependencies?: { kind: string; names(externalTargets: string[], text: string): string[] };
}

const GDSCRIPT: LanguageRules = {
  symbols: [
    symbols('class', String.raw`^class_name\s+(ID)`),
    symbols('function', String.raw`^func\s+(ID)\s*\(`),
    symbols('variable', String.raw`^signal\s+(ID)`),
  ],
  references: [
    references('extends', 'path', String.raw`^extends\s+RES`),
    references('extends', 'symbol', String.raw`^extends\s+(ID)`),
    references('preloads', 'path', String.raw`\b(?:pre)?load\(\s*RES\s*\)`),
  ],
};

const GODOT_CONFIG: LanguageRules = {
  symbols: [],
  references: [
    references('autoload', 'path', String.raw`^ID\s*=\s*"\*?res:\/\/([^"\n]+)"`),
    references('main_scene', 'path', String.raw`^run\/main_scene\s*=\s*RES`),
  ],
};

const SCENE_REFERENCES: ReadonlyMap<string | undefined, string> = new Map([
  ['Script', 'attaches_script'],
  ['PackedScene', 'instantiates'],
]);

const GODOT_SCENE: LanguageRules = {
  symbols: [],
  references: [
    (text) =>
      Array.from(text.matchAll(/^\[ext_resource\b([^\]\n]*)/gm)).flatMap(([, resource = '']) => {
        const attributes = new Map(
          Array.from(resource.matchAll(/(\w+)="([^"]*)"/g), ([, name, value]) => [name, value]),
        );
        const target = attributes.get('path')?.replace(/^res:\/\//, '');
        if (!target) return [];
        return {
          type: SCENE_REFERENCES.get(attributes.get('type')) ?? 'preloads',
          target,
          resolution: 'path' as const,
        };
      }),
  ],
};

const CSHARP_BASES = pattern(String.raw`\b(?:class|interface|record)\s+ID(?:<[^<>]*>)?\s*:\s*([^\n{]*)`);
const CSHARP_BASE = pattern(String.raw`^\s*(ID)`);
const CSHARP_USING = pattern(String.raw`^using\s+(ID(?:\.ID)*)\s*;`);
const firstGroups = (text: string, expression: RegExp) =>
  Array.from(text.matchAll(expression), ([, group = '']) => group);

const CSHARP: LanguageRules = {
  symbols: [
    symbols('class', String.raw`\bclass\s+(ID)`),
    symbols('interface', String.raw`\binterface\s+(ID)`),
    symbols('type', String.raw`\b(?:record|enum|struct)\s+(ID)`),
    ['method', findCSharpMethods],
  ],
  references: [
    (text) =>
      firstGroups(text, CSHARP_BASES).flatMap((bases) =>
        bases
          .split(',')
          .flatMap((base) => firstGroups(base, CSHARP_BASE))
          .map((target, place) => ({ type: place === 0 ? 'extends' : 'implements', target, resolution: 'symbol' })),
      ),
  ],
  dependencies: { kind: 'namespace', names: (_, text) => firstGroups(text, CSHARP_USING) },
};

const LUA: LanguageRules = {
  symbols: [
    symbols('function', String.raw`^(?:local\s+)?function\s+(ID(?:[.:]ID)*)\s*\(`),
    symbols('type', String.raw`^export\s+type\s+(ID)`),
    symbols('variable', String.raw`^local\s+(ID)\s*=`),
  ],
  references: [references('require', 'module', String.raw`\brequire\s*(?:\(\s*)?["']([^"'\n]+)["']`)],
  dependencies: { kind: 'module', names: (targets) => targets },
};

const JS_ID = String.raw`[\p{L}_$][\p{L}\p{N}_$]*`;
const JAVASCRIPT: LanguageRules = {
  symbols: [
    symbols('class', String.raw`\bclass\s+(ID)`, JS_ID),
    symbols('interface', String.raw`\binterface\s+(ID)`, JS_ID),
    symbols('type', String.raw`\btype\s+(ID)\s*=`, JS_ID),
    symbols('function', String.raw`\bfunction\s+(ID)\s*\(`, JS_ID),
    symbols('variable', String.raw`\b(?:const|let|var)\s+(ID)\s*=`, JS_ID),
  ],
  references: [
    references('import', 'module', String.raw`\b(?:from\s+|import\s*(?:\(\s*)?|require\s*\(\s*)["']([^"'\n]+)["']`),
    references('extends', 'symbol', String.raw`\bclass\s+ID\s+extends\s+(ID)`, JS_ID),
    references('implements', 'symbol', String.raw`\bclass\s+ID(?:\s+extends\s+[^\s{]+)?\s+implements\s+(ID)`, JS_ID),
  ],
  dependencies: {
    kind: 'package',
    names: (targets) => targets.map((target) => /^(?:@[^/]*\/)?[^/]*/.exec(target)?.[0] ?? target),
  },
};

const PYTHON: LanguageRules = {
  symbols: [
    symbols('class', String.raw`^class\s+(ID)`),
    symbols('function', String.raw`^(?:async\s+)?def\s+(ID)\s*\(`),
  ],
  references: [
    references('import', 'module', String.raw`^from\s+([\p{L}\p{N}_.]+)\s+import\b`),
    references('import', 'module', String.raw`^import\s+(ID(?:\.ID)*)`),
    references('extends', 'symbol', String.raw`^class\s+ID\s*\(\s*(ID)`),
  ],
  dependencies: { kind: 'module', names: (targets) => targets.map((target) => target.replace(/\..*/, '')) },
};

const OTHER: LanguageRules = {
  symbols: [
    symbols('class', String.raw`\bclass\s+(ID)`),
    symbols('interface', String.raw`\binterface\s+(ID)`),
    symbols('type', String.raw`\b(?:struct|enum|trait|type)\s+(ID)`),
    symbols('function', String.raw`\b(?:func|fun|fn|def|function)\s+(ID)\s*[<(]`),
  ],
};

const RULES: ReadonlyMap<string, LanguageRules> = new Map([
  ['gdscript', GDSCRIPT],
  ['godot-config', GODOT_CONFIG],
  ['godot-scene', GODOT_SCENE],
  ['csharp', CSHARP],
  ['lua', LUA],
  ['luau', LUA],
  ['javascript', JAVASCRIPT],
  ['typescript', JAVASCRIPT],
  ['python', PYTHON],
  ...'java kotlin go rust c cpp ruby php swift'.split(' ').map((language) => [language, OTHER] as const),
]);

export function analyzeSource(path: string, contents: string): SourceAnalysis {
  const language = detectSourceLanguage(path);
  const rules = RULES.get(language ?? '');
  if (!rules) return emptyAnalysis(language);
  // A byte order mark would keep the first line from beginning with its first word.
  const text = contents.replace(/^\uFEFF/, '');
  const found = (rules.references ?? []).flatMap((rule) => rule(text));
  const external = found.filter((reference) => reference.external).map(({ target }) => target);
  const { kind = '', names } = rules.dependencies ?? {};
  return {
    language,
    symbols: extractSymbols(rules.symbols, text),
    references: firstOfEach(found, ({ type, resolution, target }) => [type, resolution, target]).slice(
      0,
      MAX_REFERENCES,
    ),
    externalDependencies: [...new Set(names?.(external, text))].map((name) => ({ name, kind })),
  };
}

export const emptyAnalysis = (language: string | null): SourceAnalysis => ({
  language,
  symbols: [],
  references: [],
  externalDependencies: [],
});

function extractSymbols(rules: readonly SymbolRule[], text: string): CodeSymbol[] {
  const byKey = new Map<string, CodeSymbol & { line: number }>();
  for (const [kind, find] of rules) {
    let [line, counted] = [1, 0];
    for (const { name, index } of find(text)) {
      const key = `${kind}\0${name}`;
      if (byKey.has(key)) continue;
      for (let next = text.indexOf('\n', counted); next >= 0 && next < index; next = text.indexOf('\n', counted)) {
        line += 1;
        counted = next + 1;
      }
      byKey.set(key, { name, kind, line });
      if (byKey.size === MAX_SYMBOLS) return [...byKey.values()];
    }
  }
  return [...byKey.values()].sort((a, b) => a.line - b.line || (a.name < b.name ? -1 : 1));
}

function firstOfEach<T>(items: readonly T[], identity: (item: T) => string[]): T[] {
  const byKey = new Map<string, T>();
  for (const item of items) {
    const key = identity(item).join('\0');
    if (!byKey.has(key)) byKey.set(key, item);
  }
  return [...byKey.values()];
}
