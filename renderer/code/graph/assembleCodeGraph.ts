import type { CodeGraphLink, CodeGraphNode, ExternalDependency, ProjectCodeGraph } from '../model/projectCodeGraph';
import { findReferenced } from './findReferenced';
import { sha256 } from './sha256';
import type { CodeGraphFileEntry } from './sourceAnalysis';

const MAX_SYMBOLS = 10_000;
const MAX_LINKS = 20_000;
const MAX_DEPENDENCIES = 5000;

// Independent of the locale: another order would be another version of the same folder.
const inOrder = <T>(items: Map<string, T>): T[] => [...items.keys()].sort().map((key) => items.get(key) as T);

export function emptyCodeGraph(truncated: boolean): ProjectCodeGraph {
  return toGraph({ graphVersion: 0, truncated, nodes: [], links: [], dependencies: [], analyzed: 0 });
}

/** Joins what is known of the files, which come in the order of their paths. */
export async function assembleCodeGraph(
  entries: readonly CodeGraphFileEntry[],
  isTruncated: boolean,
  yieldToPage: () => Promise<void>,
): Promise<ProjectCodeGraph> {
  let truncated = isTruncated;
  const graphVersion = await versionOf(entries);

  const nodes: CodeGraphNode[] = [];
  let symbolsLeft = MAX_SYMBOLS;
  for (const { path, analysis } of entries) {
    const symbols = analysis.symbols.slice(0, symbolsLeft);
    symbolsLeft -= symbols.length;
    if (symbols.length < analysis.symbols.length) truncated = true;
    nodes.push({ id: path, path, kind: 'file', language: analysis.language, symbols });
  }

  const owners = await symbolOwners(entries, yieldToPage);
  const paths = new Set(entries.map(({ path }) => path));
  const links = new Map<string, CodeGraphLink>();
  const dependencies = new Map<string, ExternalDependency>();
  for (const { path: from, analysis } of entries) {
    await yieldToPage();
    for (const dependency of analysis.externalDependencies) {
      dependencies.set(`${dependency.kind}\0${dependency.name}`, dependency);
    }
    for (const reference of analysis.references) {
      const to =
        reference.resolution === 'symbol' ? owners.get(reference.target) : findReferenced(from, reference, paths);
      const key = `${from}\0${reference.type}\0${to}`;
      if (!to || to === from || links.has(key)) continue;
      if (links.size < MAX_LINKS) links.set(key, { from, to, type: reference.type });
      else truncated = true;
    }
  }
  if (dependencies.size > MAX_DEPENDENCIES) truncated = true;
  return toGraph({
    graphVersion,
    truncated,
    nodes,
    links: inOrder(links),
    dependencies: inOrder(dependencies).slice(0, MAX_DEPENDENCIES),
    analyzed: entries.filter(({ analysisComplete, contentHash }) => analysisComplete ?? contentHash !== null).length,
  });
}

/** Which file declares a name; null where several do. */
async function symbolOwners(entries: readonly CodeGraphFileEntry[], yieldToPage: () => Promise<void>) {
  const owners = new Map<string, string | null>();
  for (const { path, analysis } of entries) {
    await yieldToPage();
    for (const { name } of analysis.symbols) {
      const owner = owners.get(name);
      if (owner === undefined) owners.set(name, path);
      else if (owner !== path) owners.set(name, null);
    }
  }
  return owners;
}

async function versionOf(entries: readonly CodeGraphFileEntry[]): Promise<number> {
  const index = entries.map(({ path, size, modifiedAtMs, contentHash }) => ({ path, size, modifiedAtMs, contentHash }));
  const hash = await sha256(new TextEncoder().encode(JSON.stringify(index)));
  return Number.parseInt(hash.slice(0, 12), 16);
}

interface Parts {
  graphVersion: number;
  truncated: boolean;
  nodes: CodeGraphNode[];
  links: CodeGraphLink[];
  dependencies: ExternalDependency[];
  analyzed: number;
}

function toGraph({ graphVersion, truncated, nodes, links, dependencies, analyzed }: Parts): ProjectCodeGraph {
  const languages = [...new Set(nodes.flatMap(({ language }) => language ?? []))].sort();
  return {
    graphVersion,
    truncated,
    file_index: nodes.map(({ path }) => path),
    graph: {
      meta: {
        generator: 'quorvel-desktop-unified',
        version: 2,
        truncated,
        languages,
        analyzed_file_count: analyzed,
      },
      node_count: nodes.length,
      nodes,
      links,
      external_dependencies: dependencies,
    },
  };
}
