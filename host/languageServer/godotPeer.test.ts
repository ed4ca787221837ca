// The bridge against a real GDScript server: the Godot 3 editor that Debian packages. It knows neither `--headless` nor
// `--lsp-port`, so a small script gives it a virtual screen and writes the port into its settings.
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import type { PageSender } from '../shell/shell';
import { LanguageServerManager } from './languageServerManager';
import { webSocketConnection } from './webSocketConnection';

const installed = (program: string): boolean => {
  try {
    execFileSync('which', [program], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
};

const EDITOR = `#!/bin/sh
# -e --path <project> --headless --lsp-port <port> --quiet
mkdir -p "$XDG_CONFIG_HOME/godot"
printf '[gd_resource type="EditorSettings" format=2]\\n[resource]\\nnetwork/language_server/remote_port = %s\\n' "$6" \\
  > "$XDG_CONFIG_HOME/godot/editor_settings-3.tres"
exec godot3 -e --path "$3" --video-driver GLES2 --audio-driver Dummy --quiet
`;

describe.skipIf(!installed('godot3') || !installed('Xvfb'))('a real Godot editor', () => {
  let folder: string;
  let screen: ChildProcess;
  let manager: LanguageServerManager;

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'godot-peer-'));
    screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '640x480x24'], { stdio: ['ignore', 'pipe', 'ignore'] });
    const [display] = await once(screen.stdout ?? screen, 'data');
    const editor = join(folder, 'godot');
    const home = join(folder, 'home');
    const environment = { DISPLAY: `:${String(display).trim()}`, XDG_CONFIG_HOME: home, XDG_DATA_HOME: home };
    const exports = Object.entries({ ...environment, XDG_CACHE_HOME: home }).map(
      ([key, value]) => `export ${key}=${value}`,
    );
    writeFileSync(editor, EDITOR.replace('\n', `\n${exports.join('\n')}\n`));
    chmodSync(editor, 0o755);
    manager = new LanguageServerManager(
      { resolveGodotBinary: () => editor, resolveOmniSharpLaunch: () => null },
      'https://app.example',
    );
  });

  afterAll(() => {
    manager.disposeAll();
    screen.kill();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });

  it('initialises, reports a broken script and completes', { timeout: 60_000 }, async () => {
    const root = join(folder, 'game');
    mkdirSync(root);
    writeFileSync(join(root, 'project.godot'), 'config_version=4\n');
    const request = { sessionKey: 'key', serverId: 'gdscript', rootPath: root };
    const { websocketUrl, error } = await manager.ops.start(request, {} as PageSender);
    expect(error).toBeNull();

    const socket = new WebSocket(websocketUrl ?? '');
    await once(socket, 'open');
    const client = webSocketConnection(socket);
    const uri = pathToFileURL(join(root, 'main.gd')).href;
    const diagnostics = new Promise((resolve) => client.onNotification('textDocument/publishDiagnostics', resolve));
    client.listen();

    const rootUri = pathToFileURL(root).href;
    const initialised = await client.sendRequest('initialize', { processId: null, rootUri, capabilities: {} });
    expect(initialised).toMatchObject({ capabilities: { completionProvider: {} } });
    await client.sendNotification('initialized', {});
    const text = 'extends Node\nfunc _ready():\n\tvar x = \n';
    await client.sendNotification('textDocument/didOpen', {
      textDocument: { uri, languageId: 'gdscript', version: 1, text },
    });
    expect(await diagnostics).toMatchObject({ uri, diagnostics: [{ severity: 1, source: 'gdscript' }] });
    const position = { line: 2, character: 1 };
    expect(await client.sendRequest('textDocument/completion', { textDocument: { uri }, position })).not.toEqual([]);
    socket.close();
  });
});
