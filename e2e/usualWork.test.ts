import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import { type Application, waitFor } from './application';
import { MediaProject } from './mediaProject';

// A day's work in one project. Each file there is one that the service has made, to the byte, and each of those is there.
let app: Application;
let project: MediaProject;

beforeAll(async () => {
  project = await MediaProject.start();
  app = project.app;
  await app.control.setPace(0);
  // Nobody looks at the moving models, and without a graphics card they would take all of the processor's time.
  await app.page.evaluate(() => {
    window.requestAnimationFrame = (draw) => window.setTimeout(() => draw(performance.now()), 1000);
  });
});
afterAll(() => app?.close());

/** Begins a generation, and waits until its result is saved. */
async function generated(begin: () => Promise<void>): Promise<void> {
  const before = project.jobs().length;
  await begin();
  const isSaved = () => project.jobs().length > before && project.jobs().every(({ status }) => status === 'succeeded');
  await waitFor(isSaved, 'the saved result');
}

/** The results that the service's history tells of, each with its place there. */
async function made(): Promise<{ place: string; bytes: Buffer }[]> {
  const addresses = new Map<string, string>();
  const collect = (content: unknown, place: string) => {
    for (const [name, value] of Object.entries(content ?? {})) {
      if (typeof value === 'object') collect(value, `${place}/${name}`);
      else if (name === 'result' || name === 'apng') addresses.set(value, `${place}/${name}`);
    }
  };
  const { accounts } = await app.control.fixture();
  for (const { id, content } of accounts[0]!.messages) {
    // A copy of an animation may be told of in a message of its own.
    const { animation_identifier: animation = '' } = content as { animation_identifier?: string };
    collect(content, `${id}/${animation}`);
  }
  const fetchAll = [...addresses].map(async ([url, place]) => {
    return { place, bytes: Buffer.from(await (await fetch(url)).arrayBuffer()) };
  });
  return Promise.all(fetchAll);
}

/** What each file holds. Fails for one that the service hasn't made, and for a result without a file. */
async function compareFiles(): Promise<Map<string, string>> {
  const results = await made();
  const files = readdirSync(project.folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(project.folder, join(parentPath, name)).replaceAll('\\', '/'))
    .filter((file) => !file.startsWith('.quorvel'));
  const holds = new Map(
    files.map((file) => {
      const bytes = readFileSync(join(project.folder, file));
      return [file, results.find((result) => result.bytes.equals(bytes))?.place ?? 'what nobody has made'];
    }),
  );
  expect([...holds.values()].sort()).toEqual(results.map(({ place }) => place).sort());
  return holds;
}

it('leaves pictures, a sprite sheet and sounds in the project as they were made', async () => {
  const { page, control } = app;
  const answer = async () => {
    const questions = page.getByRole('region', { name: 'Choose your options' });
    await questions.getByRole('textbox').first().waitFor();
    for (const field of await questions.getByRole('textbox').all()) await field.fill('Calm');
    await questions.getByRole('button').last().click();
  };
  await project.openPlugin('image.artwork');
  for (const wish of ['A lighthouse at dusk', 'A sky courier']) await generated(() => project.generate(wish));
  await page.getByRole('combobox', { name: 'Use in' }).click();
  await page.getByRole('option', { name: 'Sprite sheet' }).click();
  await control.planGeneration({ rounds: 1 });
  await generated(async () => {
    await project.generate('She walks');
    await answer();
  });
  for (const plugin of ['sound.bgm', 'sound.sfx']) {
    await project.openPlugin(plugin);
    await generated(async () => {
      await project.generate('Waves at night');
      // The questions stay with what was asked for.
      await project.prompt().fill('Rain');
      await answer();
    });
    expect(project.history(plugin)[0]?.inputs.prompt).toBe('Waves at night');
  }
  expect(await compareFiles()).toHaveProperty('size', 6);
});

it('leaves models and their animations there, in each format that was asked for', async () => {
  const { page } = app;
  const press = (name: string | RegExp) => project.button(name).click();
  const open = (tool: string) => page.getByRole('toolbar').getByRole('button', { name: tool, exact: true }).click();
  await project.openPlugin('three_d.ai_maker');
  const picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
  for (const tool of ['Input', 'Texture', 'Rig']) {
    await open(tool);
    if (tool !== 'Rig') await app.pickFiles('input[type=file][accept="image/*"]', [picture]);
    await generated(() => press(/^Generate - \d+$/));
  }
  for (const animation of ['Walk', 'Run']) {
    await open('Animation');
    await page.locator('summary', { hasText: 'Locomotion' }).click();
    await generated(() => press(animation));
    await page.locator('summary', { hasText: 'Generated animations' }).click();
    await press(animation);
    await open('Download');
    for (const format of ['glb', 'fbx']) {
      await press(new RegExp(`^(Convert|Download) .${format}$`));
      const dialog = page.getByRole('dialog');
      await dialog.getByRole('button', { name: 'Save', exact: true }).click();
      await dialog.waitFor({ state: 'detached' });
    }
  }
  const files = await compareFiles();
  for (const animation of ['walk', 'run']) {
    expect(files.get(`3d/3d-${animation}-glb.glb`)).toContain(`/animations/preset:biped:${animation}/result`);
    expect(files.get(`3d/3d-${animation}-fbx.fbx`)).toContain(`preset:biped:${animation}`);
  }
});

it('goes on with what people have retouched in other programs', async () => {
  const { page, control } = app;
  /** Draws over the file of the newest result of a plugin, and gives what lies there then. */
  const retouch = (pluginType: string, seed: number) => {
    const { name } = project.history(pluginType)[0]!.outputs[0]!;
    const picture = drawPng(64, 64, seed);
    writeFileSync(join(project.folder, '2d', name), picture);
    return createHash('sha256').update(picture).digest('hex');
  };
  const hashes = async (path: string) => {
    const [sent] = await control.waitForRequests(`POST /plugins/${path}`);
    return sent!.parts!.flatMap(({ sha256 = [] }) => sha256);
  };
  const handTo = async (target: string) => {
    await page.getByRole('combobox', { name: 'Use in' }).first().click();
    await page.getByRole('option', { name: target, exact: true }).click();
    await page.getByRole('button', { name: /^Remove reference/ }).waitFor();
  };
  await project.openPlugin('image.artwork');
  await generated(() => project.generate('A hero'));
  const hero = retouch('image.artwork', 7);
  await control.clearRequests();
  await handTo('Sprite sheet');
  await control.planGeneration({ rounds: 0 });
  await generated(() => project.generate('He runs'));
  expect(await hashes('curation-generator/sprite-sheet/generate')).toEqual([hero]);

  const sheet = retouch('sprite.sprite', 8);
  await handTo('Artwork');
  await generated(() => project.generate('The same hero, older'));
  expect(await hashes('art-generator')).toEqual([sheet]);
});
