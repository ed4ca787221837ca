/*
 * Runs the shell with a live browser and a small local web server, and checks the bridge, the
 * windows and the cookie session from both ends. The application's scheme is answered with
 * whatever HTML stands in the query of the address, so a test writes its page inline. Tests load
 * it through `visit`, into one shared window, or through `open`, into a window closed after the
 * test. They then run a script in the page and compare its result with what the host's handlers
 * recorded. Handlers outlive a test, so each test registers those it depends on first.
 */
import { once } from 'node:events';
import { mkdtempSync, openAsBlob, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { FormData, Headers } from 'undici';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { encodeMessage } from './bridgeCodec';
import { ISOLATED_WORLD } from './pageWorlds';
import type { BridgeRequest, ShellWindow, WindowOptions } from './shell';
import { createTestShell, page, plainWindow, runInPage } from './testing/testShell';

const test = createTestShell();
const { shell } = test;
const folder = mkdtempSync(join(tmpdir(), 'quorvel-files-'));
const windows: ShellWindow[] = [];
/**
 * Kept across tests with its process; the document is replaced at each visit, so page globals and
 * listeners don't carry over.
 */
let shared: ShellWindow | undefined;
/** The machine may be busy with other tests. */
const soon = { timeout: 10_000 };
let web: Server;
let webUrl: string;

beforeAll(async () => {
  // A site elsewhere: answers what its path says.
  web = createServer((request, response) => {
    // A request carries just its path, and URL needs a base to parse it. The host given here is
    // never used.
    const url = new URL(request.url ?? '/', 'http://site');
    if (url.pathname === '/redirect') {
      response.statusCode = 302;
      response.setHeader('Location', url.searchParams.get('to') ?? '/');
    }
    // An array makes one Set-Cookie header per entry. `getAll` has already undone the
    // percent-encoding that `setCookies` applied.
    if (url.pathname === '/set') response.setHeader('Set-Cookie', url.searchParams.getAll('cookie'));
    response.setHeader('Content-Type', 'text/html');
    // A click inside the frame sends the top window to a blob document made by the frame. The
    // navigation waits for a click because browsers want a user's gesture before a foreign frame
    // may move the top window.
    const thief = `<script>onclick = () => { top.location = URL.createObjectURL(new Blob(['stolen'], { type: 'text/html' })) }</script>`;
    if (url.pathname === '/thief') response.write(thief);
    response.end(
      url.pathname === '/cookies'
        ? (request.headers.cookie ?? '')
        : '<a target=_blank href="https://new.test/">elsewhere</a>',
    );
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await Promise.all([once(web, 'listening'), shell.start({ selfCheck: false })]);
  webUrl = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  shell.session.serve(async ({ url }) => page(url.includes('?') ? decodeURIComponent(url.split('?')[1] ?? '') : ''));
}, 30_000);
afterEach(() => {
  // `splice(0)` empties the list as it hands the windows over, so none is closed again after the
  // next test.
  for (const window of windows.splice(0)) window.close();
});
afterAll(async () => {
  web.close();
  await test.remove();
  rmSync(folder, { recursive: true });
});

async function open(options: Partial<WindowOptions> = {}, html = ''): Promise<ShellWindow> {
  const window = await shell.createWindow({ ...plainWindow, ...options });
  // Noted before the load, so that a window whose load fails is closed as well.
  windows.push(window);
  await window.load(`quorvel://app/?${encodeURIComponent(html)}`);
  return window;
}

/** A new document in a window that tests share: each window costs a process. */
async function visit(html = ''): Promise<ShellWindow> {
  shared ??= await shell.createWindow(plainWindow);
  await shared.load(`quorvel://app/?${encodeURIComponent(html)}`);
  return shared;
}

async function click(window: ShellWindow): Promise<void> {
  // The point lies on the link of the local server's page when its frame starts at the window's
  // corner, which is why the tests set the body's margin to 0. Input sent through DevTools counts
  // as a user's gesture; a script's `click()` doesn't.
  const left = { x: 20, y: 15, button: 'left', clickCount: 1 };
  await window.devtools('Input.dispatchMouseEvent', { type: 'mousePressed', ...left });
  await window.devtools('Input.dispatchMouseEvent', { type: 'mouseReleased', ...left });
}

describe('the bridge', () => {
  it('carries structured values both ways, and messages of failures', async () => {
    const received: unknown[] = [];
    shell.handle('quorvel:fs', ({ payload }) => {
      received.push(payload);
      if (payload === 'fail') throw new Error('NAME_CONFLICT');
      return payload;
    });
    const window = await visit();
    // `subarray(1)` is a view of two bytes on a buffer of three. Reading back the whole
    // `bytes.buffer` as [255, 7] shows that just the view crossed. The keys of `rest` are listed
    // in the page because `toEqual` ignores undefined properties and wouldn't notice `absent`.
    const answer = await runInPage(
      window,
      `(async () => {
        const value = { text: '한 \\u{1F600}', absent: undefined, number: NaN, list: [1.5, null, true], bytes: new Uint8Array([0, 255, 7]).subarray(1) };
        const { bytes, number, list, text, ...rest } = await quorvelDesktop.invoke('quorvel:fs', value);
        const failure = await quorvelDesktop.invoke('quorvel:fs', 'fail').catch((error) => error.message);
        const nothing = await quorvelDesktop.invoke('quorvel:fs');
        return [text, Number.isNaN(number), list, bytes instanceof Uint8Array, [...new Uint8Array(bytes.buffer)], Object.keys(rest), failure, typeof nothing];
      })()`,
    );
    expect(answer).toEqual(['한 \u{1F600}', true, [1.5, null, true], true, [255, 7], [], 'NAME_CONFLICT', 'undefined']);
    expect(received).toEqual([
      { text: '한 \u{1F600}', number: Number.NaN, list: [1.5, null, true], bytes: new Uint8Array([255, 7]) },
      'fail',
      undefined,
    ]);
  });

  it('offers exactly the object that the page knows, and refuses every other channel', async () => {
    const sent = vi.fn();
    // Both channels have a handler, so a refusal can't come from the lack of one, and `sent` shows
    // whether a call got through.
    for (const channel of ['quorvel:import_dropped_files', 'quorvel:api_event']) shell.handle(channel, sent);
    const window = await visit();
    // `invoke` refuses by rejecting, while `on` throws at once and needs the `try`.
    const refusals = await runInPage(
      window,
      `(async () => [
        Object.keys(quorvelDesktop).join(),
        ...await Promise.all(['quorvel:import_dropped_files', 'quorvel:api_event'].map((channel) =>
          quorvelDesktop.invoke(channel).catch((error) => error.message))),
        (() => { try { quorvelDesktop.on('quorvel:fs', () => {}) } catch (error) { return error.message } })(),
      ])()`,
    );
    expect(refusals).toEqual([
      'importDroppedFiles,registerUpload,isDesktopShell,getCapabilities,invoke,on',
      'Blocked IPC channel: quorvel:import_dropped_files',
      'Blocked IPC channel: quorvel:api_event',
      'Blocked event channel: quorvel:fs',
    ]);
    expect(sent).not.toHaveBeenCalled();
  });

  it('delivers events in order, before the answer that follows them, until the listener is removed', async () => {
    // All 50 events are sent before the handler returns, so the answer comes after them. The page
    // can therefore compare its lists as soon as `invoke` resolves, without waiting.
    shell.handle('quorvel:api', ({ page, payload }) => {
      for (let count = 1; count <= 50; count++) page.send('quorvel:api_event', { count, payload });
    });
    const window = await visit();
    // The first listener throws on each event, which must neither stop its own later events nor
    // keep them from the second. Removing it twice must do no more than removing it once.
    const counts = await runInPage<number[][]>(
      window,
      `(async () => {
        const first = [], second = [];
        const remove = quorvelDesktop.on('quorvel:api_event', ({ count }) => { first.push(count); throw new Error('a listener failed') });
        quorvelDesktop.on('quorvel:api_event', ({ count }) => second.push(count));
        await quorvelDesktop.invoke('quorvel:api');
        remove(); remove();
        await quorvelDesktop.invoke('quorvel:api');
        return [first, second];
      })()`,
    );
    const once = Array.from({ length: 50 }, (_, index) => index + 1);
    // The first list ends at 50 entries, as its listener was removed before the second call; the
    // other holds both runs, 100 in all.
    expect(counts).toEqual([once, [...once, ...once]]);
  });

  it('is there again when the page comes back from a crash', async () => {
    shell.handle('quorvel:fs', ({ payload }) => payload);
    const window = await visit();
    // Listening starts before the crash is asked for, so the event can't be missed.
    const crashed = new Promise<void>((resolve) => window.onCrashed(resolve));
    // Not awaited: the page that would answer is the one that dies, and a rejection of the command
    // is expected.
    window.devtools('Page.crash').catch(() => {});
    await crashed;
    await window.load(window.url());
    expect(await runInPage(window, `quorvelDesktop.invoke('quorvel:fs', 'heard')`)).toBe('heard');
  });

  it('loses no save of a page that is being left, and takes none that comes late over another road', async () => {
    const saved: string[] = [];
    shell.handle('quorvel:fs', ({ payload }) => saved.push((payload as string).trim()));
    const window = await visit();
    // The spaces pad a message to the size wanted, 5 million characters for the first save, and
    // the handler trims them off again.
    const save = (name: string, bytes = 0) => `quorvelDesktop.invoke('quorvel:fs', '${name}' + ' '.repeat(${bytes}))`;
    const stopWatching = window.page.onDocumentGone(() => saved.push('gone'));
    // The navigation is started before the save, and `void` keeps the script from waiting for
    // either. The document is thus already being left while a large message is on its way.
    await runInPage(window, `location.href = '/next'; void ${save('left', 5e6)}; 0`);
    await vi.waitFor(() => expect(window.url()).toBe('quorvel://app/next'), soon);
    stopWatching();
    // 'left' ahead of 'gone' means that the save arrived before the host was told that the
    // document had gone. `splice(0)` also clears the list for the second half.
    expect(saved.splice(0)).toEqual(['left', 'gone']);

    await runInPage(window, `${save('older')}.then(() => ${save('newer')}).then(() => 0)`);
    // The bridge's own world is entered through DevTools to hand the host a message directly, past
    // the object that the page uses.
    const { frameTree } = (await window.devtools('Page.getFrameTree')) as { frameTree: { frame: { id: string } } };
    const { executionContextId: contextId } = (await window.devtools('Page.createIsolatedWorld', {
      frameId: frameTree.frame.id,
      worldName: ISOLATED_WORLD,
    })) as { executionContextId: number };
    // Repeats the payload of a save that has already been followed by a newer one; taking it would
    // put old content over new.
    const late = Buffer.from(encodeMessage([1, 'quorvel:fs', 'older'])).toString('base64');
    const expression = `quorvelHost(JSON.stringify({ kind: 'data', base64: '${late}' }))`;
    await window.devtools('Runtime.evaluate', { contextId, expression });
    // Awaiting one more save gives the repeated message time to arrive. Had it been taken, `saved`
    // would hold a second 'older' before 'last'.
    await runInPage(window, `${save('last')}.then(() => 0)`);
    expect(saved).toEqual(['older', 'newer', 'last']);
  });

  it('says who asks: the document of the top frame, or of a frame inside it, which has no bridge of its own', async () => {
    const seen: Array<Omit<BridgeRequest, 'payload'>> = [];
    // Records who asked and then throws, so that each asker also gets a message that the test can
    // recognise.
    shell.handle('quorvel:desktop_capabilities', ({ page, topFrame, documentUrl }) => {
      seen.push({ page, topFrame, documentUrl });
      throw new Error('Untrusted desktop IPC sender');
    });
    const window = await visit('<iframe src="/inner"></iframe>');
    expect(await runInPage(window, 'typeof frames[0].quorvelDesktop')).toBe('undefined');

    // A frame that came into the bridge's world by force speaks through the same function as the top frame.
    const { frameTree } = (await window.devtools('Page.getFrameTree')) as {
      frameTree: { childFrames: Array<{ frame: { id: string } }> };
    };
    // Finds the inner frame, whose world has to be created by hand, since the check above shows
    // that its page has no bridge.
    const frameId = frameTree.childFrames[0]?.frame.id;
    const { executionContextId: contextId } = (await window.devtools('Page.createIsolatedWorld', {
      frameId,
      worldName: ISOLATED_WORLD,
    })) as { executionContextId: number };
    // Built byte by byte and ending with the channel's name, so the request carries no payload.
    const request = Buffer.from([0x92, 1, 0xbc, ...Buffer.from('quorvel:desktop_capabilities')]).toString('base64');
    // `receive` is put in place before the request goes out, because the reply is delivered to it.
    // The reply is base64; `atob` turns it into a string in which the error's text can be found.
    const { result } = (await window.devtools('Runtime.evaluate', {
      contextId,
      awaitPromise: true,
      expression: `new Promise((resolve) => {
        globalThis.bridgeEnd = { receive: (reply) => resolve(atob(reply)) };
        quorvelHost(JSON.stringify({ kind: 'data', base64: '${request}' }));
      })`,
    })) as { result: { value: string } };
    expect(result.value).toContain('Untrusted desktop IPC sender');

    // Documents that may open no connection are served as well, and told apart.
    const local = pathToFileURL(join(folder, 'error.html'));
    writeFileSync(local, `<meta http-equiv="Content-Security-Policy" content="default-src 'none'">`);
    const asked = `quorvelDesktop.getCapabilities().catch((error) => error.message)`;
    for (const url of [local.href, 'data:text/html,<main>inline']) {
      await window.load(url);
      expect(await runInPage(window, asked)).toContain('Untrusted');
    }
    // Exactly three requests, in order. The window's page object stays the same through all the
    // loads, so only `topFrame` and `documentUrl` tell the documents apart.
    expect(seen).toEqual([
      { page: window.page, topFrame: false, documentUrl: 'quorvel://app/inner' },
      { page: window.page, topFrame: true, documentUrl: local.href },
      { page: window.page, topFrame: true, documentUrl: 'data:text/html,<main>inline' },
    ]);
  });

  it('turns picked files into their paths, and files made by a script into none', async () => {
    // The space and the letter outside ASCII show that the path comes through unchanged.
    const picked = join(folder, 'picked 한.png');
    writeFileSync(picked, 'x');
    const asked: unknown[] = [];
    // Both channels write to one list, so the order of the calls is checked too.
    for (const channel of ['quorvel:api', 'quorvel:import_dropped_files'])
      shell.handle(channel, ({ payload }) => asked.push(payload));
    const window = await visit('<input type=file>');
    // Evaluated without asking for a value, so the result is a handle to the element.
    // `DOM.setFileInputFiles` needs its `objectId`.
    const { result } = (await window.devtools('Runtime.evaluate', {
      expression: 'document.querySelector("input")',
    })) as {
      result: { objectId: string };
    };
    await window.devtools('DOM.setFileInputFiles', { files: [picked], objectId: result.objectId });
    // The made file is named like a path, and that name must not pass for one. It turns into an
    // empty source in the import, while `registerUpload` gives null for it without asking the
    // host: `asked` has no third entry.
    const forged = await runInPage(
      window,
      `(async () => {
        const [file] = document.querySelector('input').files, made = new File(['x'], '/etc/passwd');
        await quorvelDesktop.registerUpload(file);
        await quorvelDesktop.importDroppedFiles([made, file], '/to', '/root');
        return quorvelDesktop.registerUpload(made);
      })()`,
    );
    expect(forged).toBeNull();
    expect(asked).toEqual([
      { op: 'registerUpload', args: { path: picked } },
      { sources: ['', picked], directory: '/to', root: '/root' },
    ]);
  });
});

describe('a window', () => {
  it('follows only links that the guard lets through, and opens no other window', async () => {
    const opened: string[] = [];
    const asked: string[] = [];
    const left = vi.fn();
    const window = await open(
      {
        // Lets through the application and the redirecting address, and notes each address it is
        // asked about, refused ones included.
        onWillNavigate: (url) => {
          asked.push(url);
          return url.startsWith('quorvel://app/') || url.startsWith(`${webUrl}/redirect`);
        },
        onWindowOpen: (url) => opened.push(url),
      },
      '<a></a>',
    );
    window.page.onTopNavigation(left);
    // The braces give `link` a scope of its own; without them a second run in the same document
    // would declare the constant again and throw.
    const follow = (url: string, target = '') =>
      runInPage(
        window,
        `{ const link = document.querySelector('a'); link.href = '${url}'; link.target = '${target}'; link.click() }`,
      );

    await follow('https://elsewhere.test/page');
    await vi.waitFor(() => expect(asked).toEqual(['https://elsewhere.test/page']), soon);
    await follow('mailto:someone@elsewhere.test');
    await vi.waitFor(() => expect(asked).toContain('mailto:someone@elsewhere.test'), soon);
    expect(left).not.toHaveBeenCalled();
    // The guard allows the first address, and is then asked again about the target of the
    // redirect. That one is refused, so the window still shows the page it started with.
    await follow(`${webUrl}/redirect?to=https://redirected.test/`);
    await vi.waitFor(() => expect(asked.at(-1)).toBe('https://redirected.test/'), soon);
    expect(window.url()).toMatch(/^quorvel:\/\/app\/\?/);

    // A link with a `_blank` target and a script's `window.open` both end at `onWindowOpen`, in
    // the order they happened.
    await follow('https://new.test/link', '_blank');
    await runInPage(window, `window.open('https://new.test/script')`);
    await vi.waitFor(() => expect(opened).toEqual(['https://new.test/link', 'https://new.test/script']), soon);

    await follow('quorvel://app/next?a#b');
    await vi.waitFor(() => expect(window.url()).toBe('quorvel://app/next?a#b'), soon);
  });

  it('refuses windows that a foreign frame opens', async () => {
    const opened: string[] = [];
    // The frame sits at the window's corner, under the point that `click` presses, and its page is
    // a link that opens a new window.
    const window = await open(
      { onWindowOpen: (url) => opened.push(url) },
      `<body style="margin:0"><iframe style="width:500px;height:300px;border:0" src="${webUrl.replace('127.0.0.1', 'localhost')}"></iframe>`,
    );
    // The frame is there before it can be clicked.
    await vi.waitFor(
      async () => {
        // Clicks until one lands on the loaded frame. Several may land, so just the first address
        // is compared.
        await click(window);
        expect(opened[0]).toBe('https://new.test/');
      },
      { ...soon, interval: 100 },
    );
  });

  it('tells nothing to a document that a foreign frame has put in its place', async () => {
    // Trusts the application's scheme alone, so the blob document that takes over the window fails
    // the check.
    const isTrusted = (url: string) => url.startsWith('quorvel:');
    const frame = `${webUrl.replace('127.0.0.1', 'localhost')}/thief`;
    const style = 'width:500px;height:300px;border:0';
    const window = await open(
      { isTrusted },
      `<body style="margin:0"><iframe style="${style}" src="${frame}"></iframe>`,
    );
    await vi.waitFor(
      async () => {
        await click(window);
        // A blob address contains the origin that made it, here the frame's, which proves that the
        // frame's document now fills the top window.
        expect(window.url()).toMatch(/^blob:http:\/\/localhost/);
      },
      { ...soon, interval: 100 },
    );
    // The comma expression adds the listener first and then gives `heard` its empty list. The
    // `??=` keeps a second run from adding another listener.
    const listening = `globalThis.heard ??= (quorvelDesktop.on('quorvel:api_event', (event) => heard.push(event)), [])`;
    await runInPage(window, `${listening}; 0`);
    window.page.send('quorvel:api_event', 'secret');
    // An answer comes after every event that was sent before it.
    await runInPage(window, `quorvelDesktop.getCapabilities().catch(() => 0)`);
    expect(await runInPage(window, 'heard')).toEqual([]);
  });

  it("keeps the browser's own habits out", async () => {
    const refused = async (devTools: boolean, platform = 'Linux x86_64') => {
      const window = await open({ devTools });
      // The page is loaded anew after the override, so its scripts start out with the platform
      // under test.
      await window.devtools('Emulation.setUserAgentOverride', { userAgent: 'Test', platform });
      await window.load(`quorvel://app/?${encodeURIComponent('<body><input>')}`);
      // Returns the names of the events whose default was prevented: `dispatchEvent` gives false
      // for those. Ctrl+N comes with a Cyrillic letter but key code 78, so it has to be recognised
      // by its code. `taken` counts events already prevented when the page's own listener sees
      // them, and must stay 0.
      return runInPage(
        window,
        `(() => {
          const prevents = (target, event) => !target.dispatchEvent(event);
          const init = { bubbles: true, cancelable: true };
          const presses = {
            'Ctrl+N': { ctrlKey: true, key: 'т', keyCode: 78 }, 'Cmd+W': { metaKey: true, key: 'w', keyCode: 87 },
            'Ctrl+Shift+N': { ctrlKey: true, shiftKey: true, key: 'N', keyCode: 78 }, F1: { key: 'F1', keyCode: 112 },
            'Ctrl+F4': { ctrlKey: true, key: 'F4', keyCode: 115 }, 'Ctrl+F': { ctrlKey: true, key: 'f', keyCode: 70 },
            'Ctrl+C': { ctrlKey: true, key: 'c', keyCode: 67 }, N: { key: 'n', keyCode: 78 }, F12: { key: 'F12', keyCode: 123 },
            'Ctrl+R': { ctrlKey: true, key: 'r', keyCode: 82 }, 'Ctrl+Y': { ctrlKey: true, key: 'y', keyCode: 89 },
            'Cmd+Y': { metaKey: true, key: 'y', keyCode: 89 }, 'Cmd+H': { metaKey: true, key: 'h', keyCode: 72 },
          };
          let taken = 0;
          for (const type of ['keydown', 'contextmenu']) addEventListener(type, (event) => { taken += event.defaultPrevented; });
          const drag = () => new DragEvent('dragover', { ...init, dataTransfer: new DataTransfer() });
          return [
            ...Object.keys(presses).filter((name) => prevents(document.body, new KeyboardEvent('keydown', { ...init, ...presses[name] }))),
            ...[document.body, document.querySelector('input')].filter((target) => prevents(target, drag())).map((target) => 'drop on ' + target.localName),
            ...prevents(document.body, new MouseEvent('contextmenu', init)) ? ['menu'] : [],
            // The page's own shortcuts and menus come first.
            ...taken > 0 ? ['before the page'] : [],
          ];
        })()`,
      );
    };
    // Refused on Linux with or without developer tools. Without them F12, Ctrl+R and the menu are
    // refused too. On a Mac the Ctrl combinations pass, Cmd+Y is refused and Cmd+H is let through.
    // A drop is refused on the body but not on the input, which can take text.
    const always = ['Ctrl+N', 'Cmd+W', 'Ctrl+Shift+N', 'F1', 'Ctrl+F4', 'Ctrl+F'];
    expect(await refused(true)).toEqual([...always, 'Cmd+H', 'drop on body']);
    expect(await refused(false)).toEqual([...always, 'F12', 'Ctrl+R', 'Cmd+H', 'drop on body', 'menu']);
    expect(await refused(true, 'MacIntel')).toEqual(['Cmd+W', 'F1', 'Cmd+Y', 'drop on body']);
  });

  it('leads nowhere but to the application, neither back nor into a window that the browser opens', async () => {
    const window = await open();
    // One entry at index 0: the window's first empty document leaves nothing to go back to.
    expect(await window.devtools('Page.getNavigationHistory')).toMatchObject({ currentIndex: 0, entries: [{}] });
    // As the browser itself does on a shortcut, or when a link is dropped on it.
    const { targetId } = (await window.devtools('Target.createTarget', { url: 'https://elsewhere.test/' })) as {
      targetId: string;
    };
    // A page that may, such as a provider's sign-in, opens windows all the same.
    await runInPage(window, `void (globalThis.popup = open('/?popup'))`);
    const pages = async () => JSON.stringify(await window.devtools('Target.getTargets'));
    await vi.waitFor(async () => expect(await pages()).not.toContain(targetId), soon);
    await vi.waitFor(async () => expect(await runInPage(window, 'popup.document.body.innerText')).toBe('popup'), soon);
  });

  it('lets its page copy a picture long after the click', async () => {
    const window = await visit();
    // Browsers refuse clipboard writes from a document without focus.
    window.focus();
    // No click comes first and the evaluation doesn't claim a user's gesture, so the write has to
    // succeed without one. `getContext` is called for its effect alone: Chromium won't convert a
    // canvas that has no context.
    const { result } = (await window.devtools('Runtime.evaluate', {
      awaitPromise: true,
      expression: `(async () => {
        const canvas = new OffscreenCanvas(1, 1);
        canvas.getContext('2d');
        const picture = new ClipboardItem({ 'image/png': await canvas.convertToBlob() });
        return navigator.clipboard.write([picture]).then(() => 'copied', (error) => error.message);
      })()`,
    })) as { result: { value: string } };
    expect(result.value).toBe('copied');
  });

  it('rejects a load that fails, or that finds no network, while the bridge works on', async () => {
    shell.handle('quorvel:fs', () => 'saved');
    const window = await visit();
    await expect(window.load('http://127.0.0.1:9/')).rejects.toThrow('ERR_');
    await expect(window.load(pathToFileURL(join(folder, 'missing.html')).href)).rejects.toThrow('ERR_FILE_NOT_FOUND');
    // A throughput of -1 means no throttling, so going offline is the one change.
    const network = { latency: 0, downloadThroughput: -1, uploadThroughput: -1 };
    await window.devtools('Network.enable');
    // Loaded while the network is still there, because the bridge call made offline needs a
    // working document.
    await window.load('quorvel://app/');
    await window.devtools('Network.emulateNetworkConditions', { offline: true, ...network });
    expect(await runInPage(window, `quorvelDesktop.invoke('quorvel:fs')`)).toBe('saved');
    // The host could answer this address itself, but the emulated loss of network stops the load
    // all the same.
    await expect(window.load('quorvel://app/')).rejects.toThrow('ERR_INTERNET_DISCONNECTED');
    // The window is shared, so the network must be back before later tests use it.
    await window.devtools('Network.emulateNetworkConditions', { offline: false, ...network });
    await window.load('quorvel://app/back');
    expect(window.url()).toBe('quorvel://app/back');
  });

  it('stays while its page refuses to be unloaded', async () => {
    const window = await open();
    const closed = vi.fn();
    window.onClosed(closed);
    const refuse = () => runInPage(window, 'onbeforeunload = (event) => event.preventDefault()');
    await refuse();
    // Browsers ignore a page's objection to unloading until the user has interacted with it.
    await click(window);
    await expect(window.load('quorvel://app/other')).rejects.toThrow('ERR_ABORTED');
    window.allowNextUnload();
    await window.load('quorvel://app/other');
    expect(window.url()).toBe('quorvel://app/other');
    // The permission covered one unload and the new document has no handler yet, so both the
    // objection and the click are repeated before closing is tried.
    await refuse();
    await click(window);
    window.close();
    // A round trip to the page gives the close time to take effect, and shows that the page is
    // still alive.
    expect(await runInPage(window, '1')).toBe(1);
    expect(closed).not.toHaveBeenCalled();
    window.allowNextUnload();
    window.close();
    await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce(), soon);
    expect(window.page.isDestroyed()).toBe(true);
  });
});

describe('the session', () => {
  const request = (url: string, signal = new AbortController().signal, redirect: 'error' | 'follow' = 'error') =>
    shell.session.fetch(url, { method: 'GET', headers: new Headers(), redirect, signal });
  // For example, 'seen=2' becomes `/set?cookie=seen%3D2`, and the server sends it back as a
  // Set-Cookie header.
  const setCookies = (...cookies: string[]) =>
    `${webUrl}/set?${cookies.map((cookie) => `cookie=${encodeURIComponent(cookie)}`).join('&')}`;
  const cookiesSent = async (path = '/cookies') => (await request(`${webUrl}${path}`)).text();

  it('shares one jar between pages and requests', async () => {
    // The value contains an equals sign and %20, and both must stay as they are. 'deep' is stored
    // too, but its path keeps it out of requests for `/cookies`.
    await request(setCookies('access_token=a=1%20; HttpOnly; Max-Age=1000', 'seen=2', 'deep=3; Path=/deep'));
    expect(await cookiesSent()).toBe('access_token=a=1%20; seen=2');
    const window = await visit();
    await window.load(`${webUrl}/cookies`);
    // The server was sent both cookies, while the page's script can't see the one marked HttpOnly.
    expect(await runInPage(window, '[document.body.textContent, document.cookie]')).toEqual([
      'access_token=a=1%20; seen=2',
      'seen=2',
    ]);
    expect(await shell.session.cookies()).toContainEqual({
      name: 'access_token',
      domain: '127.0.0.1',
      path: '/',
      secure: false,
    });
    await shell.session.removeCookie(`${webUrl}/`, 'access_token');
    expect(await cookiesSent()).toBe('seen=2');
    // A Max-Age of 0 deletes the cookie, so that later tests start with nothing to send to
    // `/cookies`.
    await request(setCookies('seen=; Max-Age=0'));
    expect(await cookiesSent()).toBe('');
  });

  it('reads an upload from disk while it is sent', async () => {
    const file = join(folder, 'upload.bin');
    writeFileSync(file, '');
    // Extends the empty file to 128 million bytes without building them in memory first, which
    // would spoil the measurement.
    truncateSync(file, 128e6);
    let received = 0;
    let held = 0;
    const sink = createServer((upload, response) => {
      upload.on('data', (chunk: Buffer) => {
        received += chunk.length;
        // Sender and receiver share this process, so the peak covers the buffers of both.
        held = Math.max(held, process.memoryUsage().arrayBuffers);
      });
      upload.on('end', () => response.end());
    }).listen(0, '127.0.0.1');
    await once(sink, 'listening');
    const { port } = sink.address() as AddressInfo;
    const { signal } = new AbortController();
    const body = new FormData();
    body.set('file', await openAsBlob(file), 'upload.bin');
    const url = `http://127.0.0.1:${port}/`;
    await shell.session.fetch(url, { method: 'POST', headers: new Headers(), body, redirect: 'error', signal });
    sink.close();
    // More than the file itself, since the multipart form adds boundaries and part headers. The
    // peak below stays under the file's size, so the upload was never held whole.
    expect(received).toBeGreaterThan(128e6);
    expect(held).toBeLessThan(100e6);
  }, 60_000);

  it('names what went wrong with a code, and keeps no cookie of a request that was given up', async () => {
    const closing = createServer().listen(0, '127.0.0.1');
    await once(closing, 'listening');
    const { port } = closing.address() as AddressInfo;
    // A port that was just released has nobody listening, so connecting to it is refused.
    await new Promise((resolve) => closing.close(resolve));
    await expect(request(`http://127.0.0.1:${port}/`)).rejects.toThrow(/\bERR_CONNECTION_REFUSED\b/);
    await expect(request(`${webUrl}/redirect?to=/cookies`)).rejects.toThrow(/\bERR_UNEXPECTED_REDIRECT\b/);
    const followed = await request(`${webUrl}/redirect?to=/cookies`, undefined, 'follow');
    expect(followed.status).toBe(200);
    const aborting = new AbortController();
    const late = request(setCookies('late=1'), aborting.signal);
    // Aborted in the same turn as the call, while the request still waits for the jar. The caller
    // gets the very reason given to `abort`, not a network code.
    aborting.abort(new Error('given up'));
    await expect(late).rejects.toThrow('given up');
    // Would read 'late=1' if the abandoned request had stored its cookie.
    expect(await cookiesSent()).toBe('');
  });
});
