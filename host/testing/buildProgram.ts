import { join } from 'node:path';
import { build } from 'esbuild';

/** For tests that kill a whole process: bundles a script, whose imports start from this folder, and answers its path. */
export async function buildProgram(script: string, importsFrom: string, folder: string): Promise<string> {
  const program = join(folder, 'program.mjs');
  await build({
    stdin: { contents: script, resolveDir: importsFrom },
    bundle: true,
    platform: 'node',
    format: 'esm',
    banner: { js: `import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);` },
    outfile: program,
  });
  return program;
}
