// Writes a new script in the language of the project, in the folder where its scripts lie.
import { capitalised, fillText } from '../fillText';
import { codeWords } from './codeWords';
import { answerText, type CodeAnswer, type CodeRequest, type CodeTools, inCode, modify } from './codeWork';
import type { CodeGraph } from './requests';
import { scriptKinds } from './scripts';
import type { Engine, ScriptKind } from './scripts/scriptKind';
import { creationDiff, linesOf } from './unifiedDiff';

/**
 * Also decides which files `folderFor` counts, so Godot C# and Unity both look at `.cs` files.
 */
const extensions: Record<Engine, string> = { gdscript: 'gd', godotSharp: 'cs', unity: 'cs', lua: 'lua' };

/** What the request speaks of: first in English and French, last in Korean, where what it is like comes before it. */
export function kindIn({ text, language }: Pick<CodeRequest, 'text' | 'language'>): ScriptKind | undefined {
  // Gives the index of the first match, or -1 when the text has no sign of this kind.
  const placeOf = ({ signs }: ScriptKind) => text.search(signs);
  // Kinds at -1 must go first, or they would sort ahead of the ones that are named. Kinds found at
  // the same place keep their order in `scriptKinds`.
  const named = scriptKinds.filter((kind) => placeOf(kind) >= 0).sort((one, other) => placeOf(one) - placeOf(other));
  // With signs at 4 and 20, Korean takes the kind at 20 and the other languages the one at 4.
  // Nothing named gives undefined.
  return language === 'ko' ? named.at(-1) : named[0];
}

export function engineOf({ file_index: paths }: CodeGraph): Engine {
  const count = (extension: string) => paths.filter((path) => path.toLowerCase().endsWith(extension)).length;
  // A `project.godot` in any folder settles that it is Godot, and the files only decide the
  // language: 3 `.cs` against 3 `.gd` is a tie and stays GDScript.
  if (paths.some((path) => /(^|\/)project\.godot$/.test(path)))
    return count('.cs') > count('.gd') ? 'godotSharp' : 'gdscript';
  // Lua needs a strict majority: 5 Lua files beside 5 `.cs` files fall through to Unity. An empty
  // project ends as GDScript.
  if (count('.lua') + count('.luau') > count('.cs') + count('.gd')) return 'lua';
  return count('.cs') > 0 || paths.some((path) => path.startsWith('Assets/')) ? 'unity' : 'gdscript';
}

/** Where most scripts of this kind lie. */
function folderFor({ file_index: paths }: CodeGraph, engine: Engine): string {
  // The slice keeps the closing slash, so `src/player/move.gd` gives `src/player/` and `main.gd`
  // gives an empty string, which stands for the root.
  const folders = paths
    .filter((path) => path.endsWith(`.${extensions[engine]}`) && !/^addons\/|(^|\/)tests?\//i.test(path))
    .map((path) => path.slice(0, path.lastIndexOf('/') + 1));
  const count = (folder: string) => folders.filter((other) => other === folder).length;
  // The sort is stable, so of two equally full folders the one met first in the index wins.
  const [most] = [...new Set(folders)].sort((one, other) => count(other) - count(one));
  // `??` and not `||`, since the empty string is a real answer here: the scripts lie in the root.
  return most ?? (engine === 'unity' ? 'Assets/Scripts/' : '');
}

/** The project's own names for what the player can press. */
function actionsIn(settings: string) {
  // Takes what follows `[input]` up to the next line that opens a section, or to the end. Without
  // the section it is empty and each action falls back to a built-in `ui_` one.
  const input = /\[input\]([\s\S]*?)(?:\n\[|$)/.exec(settings)?.[1] ?? '';
  const names = [...input.matchAll(/^"?([\w/.-]+)"?\s*=\s*\{/gm)].map(([, name]) => name!);
  const find = (pattern: RegExp, otherwise: string) => names.find((name) => pattern.test(name)) ?? otherwise;
  return {
    left: find(/left/i, 'ui_left'),
    right: find(/right/i, 'ui_right'),
    up: find(/jump/i, 'ui_accept'),
    jumpKey: find(/jump/i, 'ui_accept'),
    forward: find(/forward|up$/i, 'ui_up'),
    back: find(/back|down$/i, 'ui_down'),
  };
}

/**
 * Up to 12 characters that are no digits may stand between, so `speed of 300` gives 300. The group
 * around the source keeps its alternatives together.
 */
const numberAfter = (text: string, word: RegExp) =>
  new RegExp(`(?:${word.source})\\D{0,12}(\\d{1,4})`, 'i').exec(text)?.[1];

/** The name that the request gives the file or its class, else that of its kind. */
function nameFor({ text }: CodeRequest, { name }: ScriptKind): string {
  const file = /([\w/-]+)\.(?:gd|cs|luau?)\b/.exec(text)?.[1];
  const called =
    /\b(?:called|named|appelée?|nommée?)\s+["'`]?(\w+)/i.exec(text)?.[1] ?? /["'`](\w+)["'`]/.exec(text)?.[1];
  // A file name goes before a called or quoted name: `src/boss-fight.gd` gives `boss-fight`.
  return file?.split('/').at(-1) ?? called ?? name;
}

/**
 * `BossFight`, `boss_fight` and `boss-fight` all come apart into the same two words, so either
 * style of name can be built from them.
 */
const words = (name: string) => name.replace(/([a-z\d])([A-Z])/g, '$1_$2').split(/[_\s-]+/);
const pascal = (name: string) => words(name).map(capitalised).join('');

export async function writeScript(request: CodeRequest, kind: ScriptKind, tools: CodeTools): Promise<CodeAnswer> {
  const { graph, language, text } = request;
  const said = codeWords[language];
  const engine = engineOf(graph);
  const name = nameFor(request, kind);
  const fileName = engine === 'gdscript' ? words(name).join('_').toLowerCase() : pascal(name);
  const pathFor = (file: string) => `${folderFor(graph, engine)}${file}.${extensions[engine]}`;

  const settings = graph.file_index.find((path) => /(^|\/)project\.godot$/.test(path));
  // The settings are read only for a script with `{left}`. A kind whose `in3d` script needs the
  // project's own actions must have `{left}` in its plain script too.
  const usesInput = kind.scripts[engine].includes('{left}');
  const [godot] = usesInput && settings ? await tools.read([settings]) : [];
  const actions = actionsIn(godot?.text ?? '');

  let path = pathFor(fileName);
  let className = pascal(name);
  let replaces = false;
  if (graph.file_index.includes(path)) {
    // Starts at 2, as the plain name counts as the first: with `door.gd` and `door_2.gd` there,
    // the new file is `door_3.gd`.
    let count = 2;
    while (graph.file_index.includes(pathFor(`${fileName}_${count}`))) count += 1;
    const beside = pathFor(`${fileName}_${count}`);
    const choices = [fillText(said.newFile, { path: beside }), said.replaceFile];
    const chosen = await tools.choose(fillText(said.fileExists, { path }), choices);
    // A typed answer is searched for its first identifier. If it has none, the new file goes
    // beside the old one, which stays as it is.
    const own = typeof chosen === 'string' ? /[A-Za-z_]\w*/.exec(chosen)?.[0] : undefined;
    replaces = chosen === 1;
    if (own) {
      path = pathFor(engine === 'gdscript' ? words(own).join('_').toLowerCase() : pascal(own));
      className = pascal(own);
    } else if (!replaces) {
      path = beside;
    }
  }
  // Two classes of one name would break the project.
  const classes = new Set(graph.graph.nodes.flatMap(({ symbols }) => symbols.map((symbol) => symbol.name)));
  const taken = className;
  // The number is added to `taken`, so `Door` and `Door2` lead to `Door3` and not `Door23`. A
  // replaced file keeps its class name, which would otherwise be found among the symbols.
  for (let count = 2; !replaces && classes.has(className); count++) className = `${taken}${count}`;
  const isIn3d = /\b3d\b|first.person|third.person|1인칭|3인칭/i.test(text);
  const script = fillText((engine === 'gdscript' && isIn3d && kind.in3d) || kind.scripts[engine], {
    ...actions,
    name: className,
    speed: numberAfter(text, /speed|속도|vitesse/) ?? String(kind.speed ?? ''),
    jump: numberAfter(text, /jump|점프|saut/) ?? '380',
    seconds: /(\d{1,4})[ -]?(?:s\b|sec|초)/i.exec(text)?.[1] ?? '60',
  });
  // When nothing can be read, `old` is undefined and the script goes out as a new file.
  const [old] = replaces ? await tools.read([path]) : [];
  const change = old
    ? modify(old, [{ at: 0, remove: linesOf(old.text).length, insert: linesOf(script) }])
    : { path, operation: 'create' as const, unifiedDiff: creationDiff(path, script) };

  // Only actions of the project itself are told of, and only those that stand quoted in the
  // finished script. `up` and `jumpKey` may be one action, hence the set below.
  const own = Object.values(actions).filter((action) => !action.startsWith('ui_') && script.includes(`"${action}"`));
  const sentences = [
    fillText(kind.wrote[language], { path: `\`${path}\`` }),
    ...(own.length > 0 ? [fillText(said.usesActions, { names: inCode([...new Set(own)], language) })] : []),
    said.attach,
  ];
  return answerText(sentences.join(' '), [change]);
}
