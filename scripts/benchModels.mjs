// How soon a large model stands in the 3D view, beside a bare page with the same loader, and whether its memory comes back.

import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { createCanvas } from '@napi-rs/canvas';
import { build } from 'esbuild';
import WebSocket from 'ws';
import { steer } from './benchHistory.mjs';
import { median, processSizes, signIn } from './benchScreens.mjs';
import { root } from './prepare.mjs';

const ROUNDS = 5;
const VISITS = 20;
/** Points along a side of the mesh, pixels along one of each texture: a little more than 60 MB, and 4 MB. */
const LARGE = { side: 400, texture: 2048 };
const SMALL = { side: 100, texture: 512 };
const PROJECT = 'prj_models';

/** A picture that no packer makes small, as photographs and painted surfaces are. */
function drawTexture(side, seed) {
  const canvas = createCanvas(side, side);
  const context = canvas.getContext('2d');
  const picture = context.createImageData(side, side);
  let noise = seed;
  for (let at = 0; at < picture.data.length; at += 4) {
    noise = (Math.imul(noise, 1664525) + 1013904223) >>> 0;
    const [x, y] = [(at >> 2) % side, (at >> 2) / side];
    const shade = 128 + 80 * Math.sin(x / 90) * Math.cos(y / 70);
    const grain = [noise >>> 25, (noise >>> 18) & 127, (noise >>> 11) & 127];
    picture.data.set([shade / 2 + grain[0], 100 - shade / 2 + grain[1], 120 + grain[2], 255], at);
  }
  context.putImageData(picture, 0, 0);
  return canvas.toBuffer('image/png');
}

/** A bumpy ball with the usual textures, as one binary glTF file. */
function writeModel({ side, texture }) {
  const points = side * side;
  const [positions, normals] = [new Float32Array(points * 3), new Float32Array(points * 3)];
  const places = new Float32Array(points * 2);
  const faces = new Uint32Array((side - 1) ** 2 * 6);
  for (let row = 0, point = 0, face = 0; row < side; row++) {
    for (let column = 0; column < side; column++, point++) {
      const [u, v] = [column / (side - 1), row / (side - 1)];
      const [turn, tilt] = [u * 2 * Math.PI, v * Math.PI];
      const normal = [Math.sin(tilt) * Math.cos(turn), Math.cos(tilt), Math.sin(tilt) * Math.sin(turn)];
      const radius = 1 + 0.05 * Math.sin(turn * 20) * Math.sin(tilt * 16);
      normals.set(normal, point * 3);
      positions.set(
        normal.map((part) => part * radius),
        point * 3,
      );
      places.set([u, v], point * 2);
      if (row === side - 1 || column === side - 1) continue;
      faces.set([point, point + side, point + 1, point + 1, point + side, point + side + 1], face);
      face += 6;
    }
  }
  const parts = [positions, normals, places, faces].map((part) => Buffer.from(part.buffer));
  parts.push(...[1, 2, 3, 4].map((seed) => drawTexture(texture, seed)));
  const views = [];
  let byteLength = 0;
  for (const part of parts) {
    views.push({ buffer: 0, byteOffset: byteLength, byteLength: part.length });
    byteLength += Math.ceil(part.length / 4) * 4;
  }
  const accessor = (bufferView, componentType, count, type, more) => ({
    bufferView,
    componentType,
    count,
    type,
    ...more,
  });
  const gltf = {
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    scene: 0,
    nodes: [{ mesh: 0, name: 'Ball' }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0, NORMAL: 1, TEXCOORD_0: 2 }, indices: 3, material: 0 }] }],
    accessors: [
      accessor(0, 5126, points, 'VEC3', { min: [-1.05, -1.05, -1.05], max: [1.05, 1.05, 1.05] }),
      accessor(1, 5126, points, 'VEC3'),
      accessor(2, 5126, points, 'VEC2'),
      accessor(3, 5125, faces.length, 'SCALAR'),
    ],
    materials: [
      {
        pbrMetallicRoughness: { baseColorTexture: { index: 0 }, metallicRoughnessTexture: { index: 1 } },
        normalTexture: { index: 2 },
        occlusionTexture: { index: 3 },
      },
    ],
    textures: [0, 1, 2, 3].map((source) => ({ source })),
    images: [4, 5, 6, 7].map((bufferView) => ({ bufferView, mimeType: 'image/png' })),
    bufferViews: views,
    buffers: [{ byteLength }],
  };
  const text = Buffer.from(JSON.stringify(gltf));
  const header = Buffer.concat([text, Buffer.alloc(-text.length & 3, ' ')]);
  const file = Buffer.alloc(28 + header.length + byteLength);
  const chunk = (at, length, type) => {
    file.writeUInt32LE(length, at);
    file.write(type, at + 4, 'latin1');
  };
  file.write('glTF');
  file.writeUInt32LE(2, 4);
  file.writeUInt32LE(file.length, 8);
  chunk(12, header.length, 'JSON');
  header.copy(file, 20);
  chunk(20 + header.length, byteLength, 'BIN\0');
  for (const [index, part] of parts.entries()) part.copy(file, 28 + header.length + views[index].byteOffset);
  return file;
}

/** The loader with a scene of its own, as large as the application's. */
async function buildBarePage() {
  const source = `
    import { DirectionalLight, HemisphereLight, PerspectiveCamera, Scene, WebGLRenderer } from 'three';
    import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
    const [width, height] = location.search.slice(1).split('x').map(Number);
    const renderer = new WebGLRenderer({ antialias: true, alpha: true });
    renderer.setSize(width, height);
    document.body.append(renderer.domElement);
    const camera = new PerspectiveCamera(45, width / height, 0.01, 1000);
    camera.position.z = 5;
    let shown;
    window.load = async (url) => {
      const begun = performance.now();
      shown?.traverse(({ geometry, material }) => {
        geometry?.dispose();
        for (const value of Object.values(material ?? {})) if (value?.isTexture) value.dispose();
      });
      const scene = new Scene().add(new HemisphereLight(), new DirectionalLight(), new DirectionalLight());
      const model = await new GLTFLoader().loadAsync(url);
      shown = scene.add(model.scene);
      await new Promise(requestAnimationFrame);
      renderer.render(scene, camera);
      await new Promise(requestAnimationFrame);
      return performance.now() - begun;
    };`;
  const { outputFiles } = await build({
    stdin: { contents: source, resolveDir: root },
    bundle: true,
    minify: true,
    format: 'esm',
    write: false,
    logLevel: 'error',
  });
  return `<!doctype html><body style="margin:0;overflow:hidden"><script type="module">${outputFiles[0].text}</script>`;
}

/** Gives the account a project whose history has a model for each address. */
async function writeProject({ url, userDataDir }, results) {
  const [account] = (await steer(url, 'GET', '/__fixture')).accounts;
  const [remoteProjectId, workChannelId] = [90_001, 90_002];
  const rootPath = join(userDataDir, 'projects/models');
  const now = new Date().toISOString();
  const project = {
    schemaVersion: 2,
    id: PROJECT,
    name: 'Models',
    status: 'active',
    settings: {},
    storageMode: 'local',
    quorvelRootPath: rootPath,
    remoteProjectId,
    remoteAccountId: account.customerKey,
    audit: { createdAt: now, updatedAt: now },
    pluginBindings: { 'three_d.ai_maker': { remoteWorkspaceId: workChannelId } },
  };
  mkdirSync(join(rootPath, '.quorvel'), { recursive: true });
  mkdirSync(join(userDataDir, 'permissions'), { recursive: true });
  writeFileSync(join(rootPath, '.quorvel/project.json'), JSON.stringify(project));
  writeFileSync(join(userDataDir, 'permissions/granted-folders.json'), JSON.stringify([join(userDataDir, 'projects')]));
  writeFileSync(
    join(userDataDir, 'quorvel.projects.index.json'),
    JSON.stringify({ schemaVersion: 1, projects: [{ rootPath, project }] }),
  );
  const workChannels = [{ id: workChannelId, plugin: { pluginKey: 'GENERAL_3D_GENERATOR' } }];
  const messages = results.map((result, index) => ({
    id: 90_100 + index,
    workChannelId,
    role: 'assistant',
    status: 'completed',
    createdAt: new Date(Date.now() - (results.length - index) * 60_000).toISOString(),
    content: { mode: 'image', result, result_format: 'glb' },
  }));
  const projects = [{ id: remoteProjectId, name: 'Models', workChannels }];
  await steer(url, 'PATCH', '/__fixture', { accounts: [{ email: account.email, projects, messages }] });
}

/** Runs in the page, with the history open: milliseconds from the click on a tile until its model stands there. */
async function timeModel(index) {
  const begun = performance.now();
  document.querySelectorAll('.maker-tile')[index].click();
  const isLoading = () => document.querySelector('.viewport__loading');
  while (!isLoading()) await new Promise(requestAnimationFrame);
  while (isLoading()) await new Promise(requestAnimationFrame);
  if (document.querySelector('.viewport__error')) throw new Error('The model was not shown.');
  return performance.now() - begun;
}

/**
 * Runs functions in the page with nobody else connected to it: a test's client has every message of the page's sockets sent
 * to it as well, and a model of 60 MB takes several times as long. `work` gets a function like the page's `evaluate`.
 */
async function alone({ page, port }, work) {
  const address = page.url();
  await page.context().browser().close();
  const targets = await (await fetch(`http://127.0.0.1:${port}/json/list`)).json();
  const socket = new WebSocket(
    targets.find(({ type, url }) => type === 'page' && url === address).webSocketDebuggerUrl,
  );
  await once(socket, 'open');
  let id = 0;
  const evaluate = async (run, argument) => {
    const params = { expression: `(${run})(${JSON.stringify(argument)})`, awaitPromise: true, returnByValue: true };
    id += 1;
    socket.send(JSON.stringify({ id, method: 'Runtime.evaluate', params }));
    const [reply] = await once(socket, 'message');
    const { result, exceptionDetails } = JSON.parse(reply).result;
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  };
  const found = await work(evaluate);
  socket.close();
  return found;
}

/** The first model is a warm-up: it also pays for JIT compilation. */
async function timeAll(models, time) {
  const times = [];
  for (const model of models) times.push(await time(model));
  return median(times.slice(1));
}

export async function measureModels({ start, startEmptyWindow, connect, url, userDataDir, account }) {
  const files = new Map([['/', await buildBarePage()]]);
  const large = writeModel(LARGE);
  for (let round = 0; round <= ROUNDS; round++) files.set(`/large-${round}.glb`, large);
  files.set('/small.glb', writeModel(SMALL));
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url, 'http://models');
    response.setHeader('Content-Type', pathname === '/' ? 'text/html' : 'model/gltf-binary');
    response.end(files.get(pathname));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `http://127.0.0.1:${server.address().port}`;
  // The newest is shown at once.
  const models = [...files.keys()].filter((path) => path !== '/').map((path) => address + path);
  await writeProject({ url, userDataDir }, models);
  const rounds = models.slice(0, -1);

  const application = await start();
  const { page } = application;
  await signIn(page, account);
  await page.goto(new URL(`/projects/${PROJECT}?category=3d&plugin=three_d.ai_maker`, page.url()).href);
  await page.getByRole('toolbar').getByRole('button', { name: 'History' }).click();
  await page.locator('.maker-tile').nth(ROUNDS).waitFor();
  await page.locator('.viewport__loading').waitFor({ state: 'detached' });
  const view = await page.locator('.viewport canvas').boundingBox();
  // None is cached: each address is loaded for the first time.
  const shown = await alone(application, (evaluate) =>
    timeAll(rounds, (model) => evaluate(timeModel, rounds.length - rounds.indexOf(model))),
  );
  const memory = await measureVisits(await connect(application.port));
  await application.end();

  const bare = await startEmptyWindow();
  await bare.page.goto(`${address}/?${Math.round(view.width)}x${Math.round(view.height)}`);
  const loaded = await alone(bare, (evaluate) =>
    timeAll(rounds, (model) => evaluate((path) => window.load(path), model)),
  );
  await bare.end();
  server.closeAllConnections();
  server.close();
  return { size: large.length / 1e6, shown, loaded, memory };
}

/** Runs in the page: back in the workspace of the models, waits until one was loaded. For a small one that is a moment. */
async function comeBack() {
  const isLoading = () => document.querySelector('.viewport__loading') !== null;
  const loaded = new Promise((resolve) => {
    let hasBegun = false;
    const observer = new MutationObserver(() => {
      hasBegun ||= isLoading();
      if (!hasBegun || isLoading()) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(document, { childList: true, subtree: true });
  });
  history.back();
  await loaded;
}

/** Megabytes of the page and its pictures once the workspace was closed for the second and for the last time. */
async function measureVisits(page) {
  const devtools = await page.context().newCDPSession(page);
  const memory = [];
  for (let visit = 1; visit <= VISITS; visit++) {
    await page.getByRole('button', { name: '2D', exact: true }).click();
    await page.locator('.viewport').waitFor({ state: 'detached' });
    if (visit === 2 || visit === VISITS) {
      await devtools.send('HeapProfiler.collectGarbage');
      await page.waitForTimeout(2000);
      memory.push((await processSizes(page, 'renderer', 'GPU')).reduce((sum, size) => sum + size, 0));
    }
    await page.evaluate(comeBack);
  }
  return memory;
}
