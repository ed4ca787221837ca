import { safeFileName, splitFileExtension } from '../../projects/model/files/fileNames';
import type { LentWorkbench } from '../chat/codeChat';
import { findExplorerNode } from '../explorer/explorerTree';
import { codeFilePath, relativeCodePath } from '../model/codePaths';
import type { CodeGraph } from '../model/codeServices';
import { engineProfileOf } from '../model/engineProfile';
import type { OpenFile } from '../model/openFile';
import { applyAgentPatch, unsavedTexts } from '../patches/applyAgentPatch';
import { AgentSources } from './agentSources';
import type { OpenCodeFolder } from './openCodeFolder';

const SCAFFOLD_FOLDERS: Readonly<Record<string, string>> = { cs: 'Assets/Scripts', gd: 'scripts' };

/** What the code chat may do with an open folder. */
export function lendFolder(folder: OpenCodeFolder, codeGraph: CodeGraph): LentWorkbench {
  const { place, rootPath, fs, tree, texts, journal, given, prepareRoot } = folder;
  const sources = new AgentSources(folder);
  const askAboutUnsaved = (files: readonly OpenFile[]) => folder.patching.ask(files);
  return {
    files: folder.onDisk
      ? {
          prepareRoot,
          reloadTree: () => tree.reload({ silent: true }),
          applyPatch: (patch, approval) =>
            applyAgentPatch({ folder: place, fs, texts, journal, given, codeGraph, askAboutUnsaved }, patch, approval),
          takeBackPatch: (reopen) => folder.takeBackPatch(reopen),
          buildCodeGraph: () => {
            const openPaths = texts.all().flatMap(({ id }) => relativeCodePath(rootPath, id) ?? []);
            return codeGraph.build({ ...place, overlays: unsavedTexts(rootPath, texts), openPaths });
          },
          resolveCodeQueries: (...query) => sources.resolveQueries(...query),
        }
      : null,
    writeFile: (fileName, content) => writeScaffold(folder, fileName, content),
  };
}

let scaffoldsInPage = 0;

/** For the offline agent, which makes file names of people's prompts. */
async function writeScaffold(folder: OpenCodeFolder, fileName: string, content: string): Promise<void> {
  const { tree, texts, fs, rootPath } = folder;
  const place = SCAFFOLD_FOLDERS[engineProfileOf(folder.place.pluginType).ext] ?? 'src';
  if (!folder.onDisk) {
    const parent = findExplorerNode(tree.tree, 'dir_scripts') ?? tree.tree;
    const name = freeFileName(fileName, parent.children?.map((child) => child.name) ?? []);
    scaffoldsInPage += 1;
    const node = { id: `agent_${scaffoldsInPage}`, name, kind: 'file' as const, content };
    tree.put(node, parent.id);
    return texts.open(node);
  }
  const parent = codeFilePath(rootPath, place);
  const taken = await fs.listDir(parent).catch(() => []);
  const name = freeFileName(
    fileName,
    taken.map((entry) => entry.name),
  );
  const id = codeFilePath(rootPath, `${place}/${name}`);
  texts.begin({ id, name }, content);
  await texts.save(id);
}

/** The name as a file can have it; with a number where a neighbour has it already. */
function freeFileName(name: string, neighbours: readonly string[]): string {
  const taken = new Set(neighbours.map((neighbour) => neighbour.normalize().toLowerCase()));
  const wanted = safeFileName(name);
  const { base, extension } = splitFileExtension(wanted);
  let free = wanted;
  for (let n = 2; taken.has(free.normalize().toLowerCase()); n += 1) free = `${base} (${n})${extension}`;
  return free;
}
