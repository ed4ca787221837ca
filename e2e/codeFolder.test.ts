import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { CodeGraph, ExplorerFileSystem } from '../renderer/code/model/codeServices';
import type { ProposedChange } from '../renderer/code/patches/applyUnifiedPatches';
import { Application } from './application';

// The services of the code workbench without its screens, over the real host and disk.

interface CodeParts {
  createServices(): {
    scopedFs: { selectDirectory(): Promise<string | null> };
    fileSystemForRoot(rootPath: string): ExplorerFileSystem;
    codeGraph: CodeGraph;
  };
  patchFolder(folder: object, changes: readonly ProposedChange[]): Promise<unknown>;
  buildWholeFileDiff(path: string, before: string, after: string): string;
}
declare global {
  interface Window {
    code: CodeParts;
  }
}

const root = dirname(dirname(fileURLToPath(import.meta.url)));

let app: Application;
let code: string;
let folder: string;

beforeAll(async () => {
  const parts = `
    import './renderer/boot/schemasWithoutEval';
    import { createCodeServices } from './renderer/boot/createCodeServices';
    import { DesktopScopedFileSystem } from './renderer/core/ports/desktopScopedFileSystem';
    export { patchFolder } from './renderer/code/patches/patchFolder';
    export { buildWholeFileDiff } from './renderer/code/patches/wholeFileDiff';
    export const createServices = () => {
      const scopedFs = new DesktopScopedFileSystem();
      const projects = { getById: async () => null };
      return { scopedFs, ...createCodeServices({ useDesktop: true, scopedFs, projects }) };
    };`;
  const bundle = await build({
    stdin: { contents: parts, resolveDir: root },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'code',
    jsx: 'automatic',
  });
  code = bundle.outputFiles[0]!.text;
  app = await Application.launch();
  folder = join(app.folder, 'Moon');
  mkdirSync(folder);
  app.answerFolderDialogs(folder);
  await openCode();
  await app.page.evaluate(() => window.code.createServices().scopedFs.selectDirectory());
});
afterAll(() => app?.close());

async function openCode(): Promise<void> {
  const devtools = await app.page.context().newCDPSession(app.page);
  await devtools.send('Runtime.evaluate', { expression: code });
  await devtools.detach();
}

it('patches a source file as editors on Windows write it, and tells of it', async () => {
  const script = join(folder, 'Hero.cs');
  const source = `\uFEFFusing UnityEngine;\r\n\r\npublic class Hero : MonoBehaviour\r\n{\r\n${'    // 영웅\r\n'.repeat(50)}}\r\n`;
  writeFileSync(script, source);
  const told = await app.page.evaluate(async (rootPath) => {
    const { fileSystemForRoot, codeGraph } = window.code.createServices();
    const unifiedDiff =
      '--- a/Hero.cs\n+++ b/Hero.cs\n@@ -1,3 +1,3 @@\n using UnityEngine;\n \n-public class Hero : MonoBehaviour\n+public class Hero : Actor\n';
    const fs = fileSystemForRoot(rootPath);
    await window.code.patchFolder({ fs, rootPath }, [{ path: 'Hero.cs', operation: 'update', unifiedDiff }]);
    const { file_index, graph } = await codeGraph.build({ projectId: 'p', pluginType: 'code.unity', rootPath });
    return { file_index, symbols: graph.nodes[0]?.symbols, needs: graph.external_dependencies };
  }, folder);
  expect(readFileSync(script, 'utf8')).toBe(source.replace('MonoBehaviour', 'Actor'));
  expect(told).toEqual({
    file_index: ['Hero.cs'],
    symbols: [{ name: 'Hero', kind: 'class', line: 3 }],
    needs: [{ name: 'UnityEngine', kind: 'namespace' }],
  });
});

it('leaves every file whole when the application is killed while it applies a patch', async () => {
  const names = ['a.gd', 'b.gd', 'c.gd'];
  for (const pause of [30, 250]) {
    await app.page.evaluate(
      async ({ rootPath, names }) => {
        const fs = window.code.createServices().fileSystemForRoot(rootPath);
        const text = (version: number) => `# ${version % 10}\n`.repeat(50_000);
        const patch = (version: number) => {
          const changes = names.map((path) => {
            const unifiedDiff = window.code.buildWholeFileDiff(path, text(version), text(version + 1));
            return { path, operation: 'update', unifiedDiff };
          });
          return window.code.patchFolder({ fs, rootPath }, changes);
        };
        for (const name of names) await fs.writeFile(name, text(0));
        await patch(0);
        const goOn = async () => {
          for (let version = 1; ; version += 1) await patch(version);
        };
        void goOn();
      },
      { rootPath: folder, names },
    );
    await new Promise((resolve) => setTimeout(resolve, pause));
    await app.kill();
    const texts = names.map((name) => readFileSync(join(folder, name), 'utf8'));
    expect(texts.map((text) => text === text.slice(0, 4).repeat(50_000))).toEqual([true, true, true]);
    // A patch begins when the one before is done.
    expect(new Set(texts.map((text) => text.slice(0, 4))).size).toBeLessThan(3);
    await app.start();
    await openCode();
  }
  await app.page.evaluate((path) => window.code.createServices().fileSystemForRoot(path).writeFile('a.gd', ''), folder);
  expect(readdirSync(folder).sort()).toEqual(['Hero.cs', ...names]);
});
