// Refuses an import that goes up the layers, a cycle of modules, and names that are one on Windows and macOS. Layers,
// lowest first; rooms on one line don't import each other.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { root } from './prepare.mjs';

const layers = [
  ['shared'],
  ['renderer/text'],
  ['renderer/core'],
  ['renderer/ui'],
  ['renderer/account'],
  ['renderer/projects'],
  ['renderer/plugins'],
  ['renderer/agents'],
  ['renderer/code', 'renderer/sprite', 'renderer/three_d'],
  ['renderer/shell', 'renderer/withoutHost'],
  ['renderer/boot'],
];
/** Rooms outside the page, with what each may import besides itself. */
const others = {
  host: ['shared', 'scripts'],
  service: ['shared', 'renderer/core'],
  e2e: ['shared', 'service', 'scripts'],
};

const rooms = [...layers.flat(), ...Object.keys(others), 'scripts'];
const roomOf = (file) => rooms.find((room) => file.startsWith(`${room}/`));
const levelOf = (room) => layers.findIndex((layer) => layer.includes(room));

function mayImport(from, to) {
  if (from === to) return true;
  if (from in others) return others[from].includes(to);
  return levelOf(to) >= 0 && levelOf(to) < levelOf(from);
}

const entries = ['host', 'shared', 'renderer', 'service', 'e2e', 'scripts', 'shared-assets'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true }).map((name) => `${folder}/${name.replaceAll('\\', '/')}`),
);
const files = new Set(entries.filter((entry) => /\.tsx?$/.test(entry)));
const resolveImport = (from, specifier) => {
  const base = relative(root, resolve(root, dirname(from), specifier)).replaceAll('\\', '/');
  return [base, `${base}.ts`, `${base}.tsx`, `${base}/index.ts`, `${base}/index.tsx`].find((file) => files.has(file));
};

const statement =
  /^\s*(?:import|export)\s+(type\s)?(?:[^'";]*?\sfrom\s*)?['"](\.[^'"]+)['"]|\bimport\(\s*['"](\.[^'"]+)['"]\s*\)/gm;
const problems = [];
const textOf = (file) => readFileSync(join(root, file), 'utf8');
const isTest = (file) => /\.test\.tsx?$|\/testing\//.test(file);

// An import names no extension, so that Panel.tsx and panel.ts are one file there as well.
const names = new Map();
for (const entry of entries) {
  const name = entry.replace(/\.[cm]?[jt]sx?$/, '');
  const twin = names.get(name.toLowerCase());
  if (twin && twin.name !== name) problems.push(`${twin.entry} and ${entry} are one name on Windows and macOS`);
  names.set(name.toLowerCase(), { name, entry });
}

/**
 * The rooms that declare each service of the application: declarations merge, so that the compiler lets every room see
 * all.
 */
const declaredIn = new Map();
for (const file of files) {
  for (const [, members] of textOf(file).matchAll(/^ *(?:export )?interface AppServices \{\n([\s\S]*?)\n *\}/gm)) {
    for (const [, name] of members.matchAll(/^ *(\w+)\??:/gm)) declaredIn.set(name, roomOf(file));
  }
}
const servicesUsedIn = (text) => [
  ...[...text.matchAll(/\{([^{}]*)\} = useServices\(\)/g)].flatMap(
    ([, names]) => names.match(/\w+(?=\s*(?:[,:=]|$))/g) ?? [],
  ),
  ...[...text.matchAll(/useServices\(\)\.(\w+)/g)].map(([, name]) => name),
  ...[...text.matchAll(/Pick<\s*AppServices,([^>]*)>/g)].flatMap(([, names]) => names.match(/\w+/g) ?? []),
];

const graph = new Map();
for (const file of files) {
  const needed = [];
  const text = textOf(file);
  for (const name of isTest(file) ? [] : servicesUsedIn(text.replace(/^\s*\/\/.*$/gm, ''))) {
    const [from, to] = [roomOf(file), declaredIn.get(name)];
    if (from && to && !mayImport(from, to))
      problems.push(`${file} uses the service ${name}: ${from} may not know ${to}`);
  }
  for (const [, isType, specifier, lazy] of text.matchAll(statement)) {
    const target = resolveImport(file, specifier ?? lazy);
    if (!target) continue;
    const [from, to] = [roomOf(file), roomOf(target)];
    // A test may bring together what the application joins at its top.
    if (from && to && !isTest(file) && !mayImport(from, to))
      problems.push(`${file} imports ${target}: ${from} may not know ${to}`);
    if (!isType && !lazy) needed.push(target);
  }
  graph.set(file, needed);
}

const state = new Map();
function visit(file, path) {
  if (state.get(file) === 'done') return;
  if (state.get(file) === 'open') {
    problems.push(`cycle: ${[...path.slice(path.indexOf(file)), file].join(' → ')}`);
    return;
  }
  state.set(file, 'open');
  for (const next of graph.get(file) ?? []) visit(next, [...path, file]);
  state.set(file, 'done');
}
for (const file of files) visit(file, []);

if (problems.length) {
  console.error(problems.join('\n'));
  process.exit(1);
}
console.log(`${files.size} modules, every import goes down the layers`);
