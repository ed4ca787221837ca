/*
 * Tries the GDScript and the C# language server one after the other, each on a tiny project
 * written into the profile. The host starts a server and answers with a WebSocket address, the
 * page holds the talk over it, and the host is told to stop the server in the end. The C# project
 * is restored with the bundled `dotnet` before its server starts. A failure in either ends the run
 * with an error.
 */
import { once } from 'node:events';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { LanguageServerId } from '../../shared/bridge';
import { endWithHost } from '../programs/endWithHost';
import { startProgram } from '../programs/startProgram';
import type { LanguageSessionResult } from './pageTools';
import { demand, type SelfCheck, userDataOf } from './selfCheck';

export type LanguageServerSmokeResult = Record<LanguageServerId, LanguageSessionResult>;

interface SampleProject {
  /** The first is opened; it uses a name that is declared nowhere. */
  files: Record<string, string>;
  position: { line: number; character: number };
  /** The project's plugin. */
  pluginType: string;
}

const SAMPLES: Record<LanguageServerId, SampleProject> = {
  gdscript: {
    files: {
      'smoke.gd': 'extends Node\n\nfunc _ready():\n\tprint(unknown_smoke_symbol)\n',
      'project.godot': '[application]\nconfig/name="LSP Smoke"\n',
    },
    position: { line: 3, character: 4 },
    pluginType: 'code.godot',
  },
  csharp: {
    files: {
      'Smoke.cs': 'class Smoke { void Run() { int value = unknown_smoke_symbol; } }\n',
      'Smoke.csproj':
        '<Project Sdk="Microsoft.NET.Sdk"><PropertyGroup><TargetFramework>net8.0</TargetFramework></PropertyGroup></Project>\n',
      'NuGet.Config': '<configuration><packageSources><clear /></packageSources></configuration>\n',
    },
    position: { line: 0, character: 14 },
    pluginType: 'code.unity',
  },
};

const RESTORE_MS = 60_000;

export async function runLanguageServerSmoke(check: SelfCheck): Promise<LanguageServerSmokeResult> {
  return { gdscript: await checkServer(check, 'gdscript'), csharp: await checkServer(check, 'csharp') };
}

async function checkServer(check: SelfCheck, serverId: LanguageServerId): Promise<LanguageSessionResult> {
  const { page } = check;
  const { files, position, pluginType } = SAMPLES[serverId];
  const folder = userDataOf(check, `lsp-${serverId}`);
  await mkdir(folder, { recursive: true });
  for (const [name, text] of Object.entries(files)) await writeFile(join(folder, name), text);
  if (serverId === 'csharp') await restorePackages(check, folder);

  const sessionKey = `smoke-${serverId}`;
  // `Object.entries` keeps the order of writing for such names, so the first entry is the source
  // file; a project file put before it would be opened instead.
  const [source, text] = Object.entries(files)[0]!;
  try {
    const { started, websocketUrl, error } = await page.invoke('quorvel:language_server', 'start', {
      sessionKey,
      serverId,
      rootPath: folder,
      pluginType,
    });
    demand(started && websocketUrl, `${serverId}: ${error}`);
    return await page.ask('languageSession', {
      websocketUrl,
      serverId,
      rootUri: pathToFileURL(folder).href,
      fileUri: pathToFileURL(join(folder, source)).href,
      text,
      position,
    });
  } finally {
    // Runs after a refused start or a failed talk too, with the same key that the start was given.
    await page.invoke('quorvel:language_server', 'stop', { sessionKey });
  }
}

/** The C# server knows a project only after this. */
async function restorePackages({ runtimePaths }: SelfCheck, cwd: string): Promise<void> {
  const dotnet = runtimePaths.resolveDotnetHost();
  demand(dotnet, 'C# smoke needs bundled .NET SDK');
  const child = startProgram(dotnet, ['restore', 'Smoke.csproj', '--ignore-failed-sources'], {
    cwd,
    windowsHide: true,
    timeout: RESTORE_MS,
    // The leader of a process group, which ends with the host.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      DOTNET_ROOT: dirname(dotnet),
      DOTNET_CLI_TELEMETRY_OPTOUT: '1',
      DOTNET_SKIP_FIRST_TIME_EXPERIENCE: '1',
    },
  });
  endWithHost(child);
  let output = '';
  // Both pipes have to be read, or a talkative child could stall on a full one.
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => (output += String(chunk)));
  // `close` comes after both streams have ended, so the output is whole; a child ended by a signal
  // has a null code, and the message names the signal instead.
  const [code, signal] = (await once(child, 'close')) as [number | null, string | null];
  demand(code === 0, `dotnet restore ended with ${signal ?? code}: ${output.slice(-2_000).trim()}`);
}
