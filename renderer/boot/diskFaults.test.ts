// @vitest-environment node
// The page's services on the host's own file code: whatever operation of the disk fails, reads included, and wherever the
// application is killed, the next start has everything.
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { TestPage } from '../../host/api/testing/testPage';
import { FsScopeRegistry } from '../../host/fs/fsScopeRegistry';
import { remove } from '../../host/fs/retry';
import { ScopedFsManager } from '../../host/fs/scopedFs';
import { UnsavedCopies } from '../../host/fs/unsavedCopies';
import type { PageSender } from '../../host/shell/shell';
import { withOwnWords } from '../../host/systemErrors';
import { PaymentJournal, type SentPayment } from '../account/billing/paymentJournal';
import { AgentTaskJournal, type AgentTaskJournalEntry } from '../agents/codeAgent/agentTaskJournal';
import { PlanTurnJournal } from '../agents/planning/state/planTurnJournal';
import { textsOnDisk } from '../code/folder/textFiles';
import { HalfPatchedError, patchFolder } from '../code/patches/patchFolder';
import { PatchJournal } from '../code/patches/patchJournal';
import { buildWholeFileDiff } from '../code/patches/wholeFileDiff';
import { DesktopExplorerFileSystem } from '../code/services/desktopExplorerFileSystem';
import { FolderTexts } from '../code/texts/folderTexts';
import { KeptTexts } from '../code/texts/keptTexts';
import { DesktopScopedFileSystem } from '../core/ports/desktopScopedFileSystem';
import { desktopUnsavedWork } from '../core/ports/desktopUnsavedWork';
import { readOrAsk, UnsavedCopy } from '../core/unsavedCopy';
import type { GenerationContext } from '../projects/model/generationContext';
import type { MediaHistoryEntry } from '../projects/model/mediaHistory';
import { createProject, type Project } from '../projects/model/project';
import { MediaHistoryArchive } from '../projects/results/mediaHistoryArchive';
import { createPaymentFile } from './createPaymentFile';
import { createLocalRepositories } from './projects/createLocalRepositories';

const page = new TestPage();

let folder: string;
let games: string;
let service: Server;
let address: string;
let sky: Project;

beforeAll(async () => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-faults-')));
  games = join(folder, 'disk/games');
  service = createServer((_, response) => response.end('the picture'));
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(service.address() as AddressInfo).port}/hero.png`;
});
afterAll(() => {
  service.close();
  service.closeAllConnections();
  rmSync(folder, { recursive: true });
});
vi.stubGlobal('window', globalThis);
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/** `kills`: nothing reaches the disk from that operation on. */
type Fault = 'fails' | 'kills';

/** One start of the application. What belongs to one that was killed reaches the disk no more. */
class Start {
  operations = 0;
  isDead = false;
  private readonly host: { finish(): Promise<void> }[];

  constructor(
    private readonly fault: Fault = 'fails',
    private readonly at = Number.POSITIVE_INFINITY,
  ) {
    const scope = new FsScopeRegistry({
      userDataDir: join(folder, 'disk/user-data'),
      profileDir: join(folder, 'disk/user-data/browser'),
    });
    const shell = { locale: () => 'en', pickFolder: async () => games, revealItem: async () => {} };
    const files = new ScopedFsManager({ scope, shell });
    const copies = new UnsavedCopies(() => join(folder, 'disk/user-data/unsaved'));
    this.host = [files, copies];
    const ops = {
      ...files.ops,
      ...copies.ops,
    } as unknown as Record<string, (args: unknown, page: PageSender) => unknown>;
    window.quorvelDesktop = {
      isDesktopShell: true,
      invoke: async (_: string, { op, args = {} }: { op: string; args?: unknown }) => {
        try {
          return await ops[op]?.(args, page);
        } catch (error) {
          // Only a message comes over the bridge.
          const told = withOwnWords(error);
          throw new Error(told instanceof Error ? told.message : String(told));
        }
      },
    } as unknown as typeof window.quorvelDesktop;
  }

  /** What the disk was asked for before is done. */
  async end(): Promise<void> {
    this.isDead = true;
    await Promise.all(this.host.map((part) => part.finish()));
  }

  private guard<Port extends object>(port: Port): Port {
    return new Proxy(port, {
      get: (target, name) => {
        const operation = Reflect.get(target, name);
        if (typeof operation !== 'function') return operation;
        return async (...args: unknown[]) => {
          this.operations += 1;
          if (this.operations === this.at && this.fault === 'kills') this.isDead = true;
          if (this.isDead) return new Promise(() => {});
          if (this.operations === this.at) {
            throw Object.assign(new Error(`EIO: i/o error, ${String(name)}`), { code: 'EIO' });
          }
          return operation.apply(target, args);
        };
      },
    });
  }

  readonly fs = this.guard(new DesktopScopedFileSystem());
  readonly unsavedWork = this.guard({ ...desktopUnsavedWork });
  readonly repositories = createLocalRepositories(this.fs);
  readonly projects = this.repositories.projects;
  readonly history = new MediaHistoryArchive({ fs: this.fs, projects: this.projects });
  readonly payments = new PaymentJournal(createPaymentFile(this.fs));
  readonly agentTasks = new AgentTaskJournal(this.fs, this.projects);
  readonly planTurns = new PlanTurnJournal(this.fs);

  /** The open code folder, as far as files are concerned. */
  openCode() {
    const fs = this.guard(new DesktopExplorerFileSystem(code()));
    const place = { projectId: sky.id, editor: 'code' };
    const kept: KeptTexts = new KeptTexts(this.unsavedWork, place, code(), () => texts.all());
    const texts: FolderTexts = new FolderTexts({
      files: textsOnDisk(fs, this.fs, async () => {}),
      kept,
      mayOverwrite: async () => false,
      askAboutUnread: async () => 'again',
      onSaved: () => {},
    });
    const journal = new PatchJournal(this.unsavedWork, { projectId: sky.id, editor: 'patch' });
    return { fs, texts, kept, journal, rootPath: code() };
  }

  drawing(pieces: readonly string[] = []) {
    const index =
      pieces.length > 0 ? { index: pieces, pieces: new Map(pieces.map((name) => [name, () => bytes(name)])) } : null;
    return new UnsavedCopy(this.unsavedWork, { projectId: sky.id, editor: 'sprite' }, () => index);
  }
}

const bytes = (text: string) => new TextEncoder().encode(text);
const code = () => join(games, 'Sky/code');
const newProject = (name: string) => createProject({ name, storageMode: 'local', quorvelRootPath: join(games, name) });
const filesIn = (place: string) =>
  existsSync(place)
    ? (readdirSync(place, { recursive: true }) as string[]).filter((name) => !/\.tmp-|quorvel-partial/.test(name))
    : [];
const context = (): GenerationContext => ({
  projectId: sky.id,
  pluginType: 'image.artwork',
  category: 'image',
  pluginName: 'Artwork',
});
const result = (id: string): MediaHistoryEntry => ({
  id,
  createdAt: `2026-06-18T14:20:0${id}`,
  inputs: { prompt: 'a hero', referenceCount: 0, dropdowns: {}, curation: {} },
  outputs: [{ id: 'out', name: 'hero.png', kind: 'image', seed: '', aspect: '1:1', url: address }],
  creditCost: 4,
});
const payment = (accountId: string): SentPayment => ({
  accountId,
  selection: { kind: 'credit', productId: 1 },
  sentAt: 1,
  earlierPayments: [],
  earlierCredits: null,
});
const agentTask = (id: string): AgentTaskJournalEntry => ({
  localProjectId: sky.id,
  pluginType: 'code.godot',
  sessionId: id,
  taskId: null,
  operationId: null,
  requestIds: [id],
  pendingInteractionId: null,
  phase: 'running',
  lastEventId: null,
  lastSequence: null,
  createdAt: '2026-06-18T14:20:00Z',
  updatedAt: '2026-06-18T14:20:00Z',
});
const agentScope = () =>
  ({ localProjectId: sky.id, pluginType: 'code.godot' }) as Parameters<AgentTaskJournal['load']>[0];
const planTurn = (pluginType: string) => ({
  accountId: 'ann',
  context: { projectId: sky.id, pluginType },
  channelName: 'Plan',
  sentAt: Date.now(),
});
const patch = ['a.gd', 'b.gd', 'c.gd'].map((path) => ({
  path,
  operation: 'update',
  unifiedDiff: buildWholeFileDiff(path, 'old\n', 'new\n'),
}));
const codeTexts = () => ['a.gd', 'b.gd', 'c.gd'].map((name) => readFileSync(join(code(), name), 'utf8'));

interface Flow {
  /** On a disk that works. */
  prepare?(start: Start): Promise<unknown>;
  /** Rejects when it says that it has failed. */
  run(start: Start): Promise<unknown>;
  /** What must hold then; `isDone` when people were told that it has worked. */
  atNextStart(start: Start, isDone: boolean): Promise<unknown>;
}

const flows: Record<string, Flow> = {
  'a project is created': {
    run: ({ projects }) => projects.save(newProject('Moon')),
    atNextStart: async ({ projects, repositories }, isDone) => {
      const listed = (await projects.list()).map(({ name }) => name);
      expect(listed).toContain('Sky');
      if (isDone) expect(listed).toContain('Moon');
      if (listed.includes('Moon') || !existsSync(join(games, 'Moon'))) return;
      // A folder that isn't listed can be opened if it is whole, else the project can be created again.
      games = join(games, 'Moon');
      const isWhole = existsSync(join(games, '.quorvel/project.json'));
      const opened = isWhole && (await repositories.desktopProjectOps.openLocalProjectFolder());
      games = join(games, '..');
      if (!opened) await projects.save(newProject('Moon'));
      expect((await projects.list()).map(({ name }) => name)).toContain('Moon');
    },
  },
  'a project is deleted': {
    run: ({ projects }) => projects.delete(sky.id),
    atNextStart: async ({ projects }, isDone) => {
      const isListed = (await projects.list({ includeUnreachable: true })).length > 0;
      const isThere =
        existsSync(join(games, 'Sky/2d/notes.txt')) && existsSync(join(games, 'Sky/.quorvel/project.json'));
      if (isDone) expect([isListed, isThere]).toEqual([false, false]);
      // Never a name without its folder.
      if (isListed) expect(isThere).toBe(true);
    },
  },
  'a result is saved': {
    prepare: ({ history }) => history.archiveEntry(context(), result('1')),
    run: async ({ history }) => {
      const { outputs } = await history.archiveEntry(context(), result('2'));
      if (outputs.some(({ localPath }) => !localPath)) throw new Error('It is tried again.');
    },
    atNextStart: async ({ history }, isDone) => {
      const idsNow = (await history.listEntries(context())).map(({ id }) => id);
      expect(idsNow).toEqual(isDone ? ['2', '1'] : expect.arrayContaining(['1']));
      await history.archiveEntry(context(), result('2'));
      const entries = await history.listEntries(context());
      expect(entries.map(({ id }) => id)).toEqual(['2', '1']);
      for (const { outputs } of entries) expect(readFileSync(outputs[0]?.localPath ?? '', 'utf8')).toBe('the picture');
      expect(filesIn(join(games, 'Sky/2d'))).toHaveLength(3);
    },
  },
  'a drawing is kept and comes back': {
    prepare: (start) => start.drawing(['one', 'two']).write(),
    run: async (start) => {
      const copy = start.drawing(['two', 'three']);
      const left = await readOrAsk(
        { read: async () => (await copy.read(z.array(z.string())))!, setAside: () => copy.setAside() },
        async () => 'again',
      );
      expect(left?.index).toEqual(['one', 'two']);
      await copy.write();
    },
    atNextStart: async (start, isDone) => {
      const left = (await start.drawing().read(z.array(z.string())))!;
      if (isDone || left.index.includes('three')) expect(left.index).toEqual(['two', 'three']);
      else expect(left.index).toEqual(['one', 'two']);
      for (const name of left.index) expect(String(await left.readPiece(name))).toBe(name);
    },
  },
  'unsaved code comes back and is saved': {
    prepare: async (start) => {
      const { texts } = start.openCode();
      await texts.open({ id: join(code(), 'a.gd'), name: 'a.gd' });
      texts.change(join(code(), 'a.gd'), 'unsaved');
      const kept = () => filesIn(join(folder, 'disk/user-data/unsaved')).some((name) => name.endsWith('index.json'));
      await vi.waitUntil(kept, 10_000);
    },
    run: async (start) => {
      const { texts } = start.openCode();
      await texts.open({ id: join(code(), 'b.gd'), name: 'b.gd' });
      expect(texts.unsaved().map(({ content }) => content)).toEqual(['unsaved']);
      await texts.saveAll();
    },
    atNextStart: async (start, isDone) => {
      if (isDone) return expect(codeTexts()[0]).toBe('unsaved');
      const { texts } = start.openCode();
      await texts.open({ id: join(code(), 'a.gd'), name: 'a.gd' });
      expect(texts.find(join(code(), 'a.gd'))?.content).toBe('unsaved');
    },
  },
  'a patch of the agent is made': {
    run: async (start) => {
      const folder = start.openCode();
      const card = { sessionId: 's', messageId: 'm' };
      await folder.journal.takeBack(folder);
      await patchFolder(folder, patch, (update) => folder.journal.begin({ ...update, card })).catch(async (error) => {
        if (!(error instanceof HalfPatchedError)) await folder.journal.end();
        throw error;
      });
      await folder.journal.end();
    },
    atNextStart: async (start, isDone) => {
      const folder = start.openCode();
      const before = codeTexts().join('');
      const card = await folder.journal.takeBack(folder);
      const texts = codeTexts();
      expect(new Set(texts).size).toBe(1);
      if (isDone) expect(texts[0]).toBe('new\n');
      // Whoever was cut off may decide again.
      if (before.includes('new') && texts[0] === 'old\n') expect(card).toEqual({ sessionId: 's', messageId: 'm' });
    },
  },
  'a payment is noted': {
    prepare: ({ payments }) => payments.add(payment('ann')),
    run: ({ payments }) => payments.add(payment('ben')),
    atNextStart: async ({ payments }, isDone) => {
      expect(await payments.find('ann')).toEqual(payment('ann'));
      if (isDone) expect(await payments.find('ben')).toEqual(payment('ben'));
    },
  },
  'a turn of the code agent is noted': {
    prepare: ({ agentTasks }) => agentTasks.save(agentTask('one')),
    run: ({ agentTasks }) => agentTasks.save(agentTask('two')),
    atNextStart: async ({ agentTasks }, isDone) => {
      const { entries } = await agentTasks.load(agentScope());
      const ids = entries.map(({ sessionId }) => sessionId);
      expect(ids).toEqual(isDone || ids.length > 1 ? ['two', 'one'] : ['one']);
    },
  },
  'a turn of the planning agent is noted': {
    prepare: ({ planTurns }) => planTurns.add(planTurn('one')),
    // A turn is sent even when it can't be noted.
    run: ({ planTurns }) => planTurns.add(planTurn('two')),
    atNextStart: async ({ planTurns }) => {
      const types = (await planTurns.list('ann')).map((turn) => turn.context.pluginType);
      expect(types).toContain('one');
    },
  },
};

it.each(Object.keys(flows).flatMap((name) => (['fails', 'kills'] as const).map((fault) => [name, fault] as const)))(
  'loses nothing when %s, whichever operation %s',
  async (name, fault) => {
    const { prepare, run, atNextStart } = flows[name]!;
    const disk = join(folder, 'disk');
    const prepared = join(folder, 'prepared');
    for (const place of [disk, prepared]) await remove(place);
    mkdirSync(games, { recursive: true });
    const first = new Start();
    await first.fs.selectDirectory();
    sky = await first.projects.save(newProject('Sky'));
    await first.fs.writeTextFile(join(games, 'Sky/2d/notes.txt'), 'mine');
    for (const file of ['a.gd', 'b.gd', 'c.gd']) await first.fs.writeTextFile(join(code(), file), 'old\n');
    await prepare?.(first);
    await first.end();
    cpSync(disk, prepared, { recursive: true });

    let n = 0;
    for (let isOver = false; !isOver; ) {
      n += 1;
      await remove(disk);
      cpSync(prepared, disk, { recursive: true });
      const start = new Start(fault, n);
      let failure: unknown;
      const running = run(start).then(
        () => 'done',
        (error: unknown) => {
          failure = error;
          return 'failed';
        },
      );
      const killed = vi.waitUntil(() => start.isDead, { timeout: 20_000, interval: 1 }).then(() => 'killed');
      const ended = await Promise.race([running, killed.catch(() => 'late')]);
      isOver = start.operations < n;
      await start.end();
      if (isOver && ended !== 'done') throw failure ?? new Error(`Nothing was refused, and still it is ${ended}.`);
      try {
        const next = new Start();
        await atNextStart(next, ended === 'done');
        await next.end();
      } catch (error) {
        throw new Error(`Operation ${n}, ${ended}`, { cause: error });
      }
    }
    expect(n).toBeGreaterThan(2);
  },
);
