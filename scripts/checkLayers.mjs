// Refuses an import that goes up the layers, and a cycle of modules. Layers, lowest first; rooms on one line don't
// import each other.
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
  ['renderer/shell'],
  ['renderer/boot'],
];
/** Rooms outside the page, with what each may import besides itself. */
const others = { host: ['shared', 'scripts'], service: ['shared'], e2e: ['shared', 'service', 'scripts'] };

const rooms = [...layers.flat(), ...Object.keys(others), 'scripts'];
const roomOf = (file) => rooms.find((room) => file.startsWith(`${room}/`));
const levelOf = (room) => layers.findIndex((layer) => layer.includes(room));

function mayImport(from, to) {
  if (from === to) return true;
  if (from in others) return others[from].includes(to);
  return levelOf(to) >= 0 && levelOf(to) < levelOf(from);
}

const files = new Set(
  ['host', 'shared', 'renderer', 'service', 'e2e'].flatMap((folder) =>
    listSources(join(root, folder)).map((file) => relative(root, file).replaceAll('\\', '/')),
  ),
);
const resolveImport = (from, specifier) => {
  const base = relative(root, resolve(root, dirname(from), specifier)).replaceAll('\\', '/');
  return [base, `${base}.ts`, `${base}.tsx`, `${base}/index.ts`, `${base}/index.tsx`].find((file) => files.has(file));
};

const statement =
  /^\s*(?:import|export)\s+(type\s)?(?:[^'";]*?\sfrom\s*)?['"](\.[^'"]+)['"]|\bimport\(\s*['"](\.[^'"]+)['"]\s*\)/gm;
const problems = [];
const graph = new Map();
for (const file of files) {
  const needed = [];
  for (const [, isType, specifier, lazy] of readFileSync(join(root, file), 'utf8').matchAll(statement)) {
    const target = resolveImport(file, specifier ?? lazy);
    if (!target) continue;
    const [from, to] = [roomOf(file), roomOf(target)];
    // A test may bring together what the application joins at its top.
    if (from && to && !/\.test\.tsx?$/.test(file) && !mayImport(from, to))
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

function listSources(folder) {
  return readdirSync(folder, { recursive: true })
    .filter((name) => /\.tsx?$/.test(name))
    .map((name) => join(folder, name));
}
