// Keeps what people have made, paid and uploaded in a folder, so that it is still there the next time the service runs:
// projects on disk speak of it.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import type { Generations } from './generation/generations';
import { Account } from './records';
import type { ServiceState } from './state';

const BETWEEN_SAVES_MS = 2000;
const LONGEST_END_MS = 3000;

/** Entries of a map. Only this program writes them. */
const entries = <T>() => z.array(z.tuple([z.string(), z.custom<T>((value) => typeof value === 'object')]));
type ValueOf<M> = M extends ReadonlyMap<string, infer T> ? T : never;

const Kept = z.object({
  /** All addresses begin with it. */
  url: z.string(),
  accounts: z.array(Account),
  sessions: entries<ValueOf<ServiceState['sessions']>>(),
  uploadTypes: z.array(z.tuple([z.string(), z.string()])),
  results: entries<ValueOf<Generations['results']['files']>>(),
  jobs: entries<ValueOf<Generations['jobs']>>(),
});

export class ServiceMemory {
  private readonly file: string;
  private saved = '';
  private readonly savedUploads = new Set<string>();
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly folder: string) {
    mkdirSync(join(folder, 'uploads'), { recursive: true });
    this.file = join(folder, 'memory.json');
  }

  /** The port of the last run: results keep their addresses while it is free. */
  get port(): number {
    return Number(/"url":"http:[^"]*:(\d+)"/.exec(this.read())?.[1] ?? 0);
  }

  /** Brings everything back and saves what changes. */
  begin(url: string, state: ServiceState, generations: Generations): void {
    this.restore(url, state, generations);
    this.timer = setInterval(() => this.save(url, state, generations), BETWEEN_SAVES_MS).unref();
  }

  /** Saves a last time, once everything that runs has ended. */
  async end(url: string, state: ServiceState, generations: Generations): Promise<void> {
    clearInterval(this.timer);
    await Promise.race([generations.settled(), wait(LONGEST_END_MS, undefined, { ref: false })]);
    this.save(url, state, generations);
  }

  private save(url: string, state: ServiceState, { results, jobs }: Generations): void {
    for (const [id, { type, bytes }] of state.uploads) {
      if (this.savedUploads.has(id)) continue;
      writeFileSync(join(this.folder, 'uploads', id), bytes);
      this.keepUpload(state, id, type);
    }
    const text = JSON.stringify({
      url,
      accounts: state.accounts,
      sessions: [...state.sessions],
      uploadTypes: [...state.uploads].map(([id, { type }]) => [id, type]),
      results: [...results.files],
      jobs: [...jobs],
    } satisfies z.input<typeof Kept>);
    if (text === this.saved) return;
    writeFileSync(`${this.file}.new`, text);
    renameSync(`${this.file}.new`, this.file);
    this.saved = text;
  }

  private read(): string {
    return existsSync(this.file) ? readFileSync(this.file, 'utf8') : '';
  }

  private restore(url: string, state: ServiceState, { results, jobs }: Generations): void {
    const text = this.read();
    if (text === '') return;
    const before = (JSON.parse(text) as { url: string }).url;
    const { data: kept } = Kept.safeParse(JSON.parse(text.replaceAll(before, url)));
    if (!kept) return; // another version wrote it
    state.accounts = kept.accounts;
    for (const { messages } of kept.accounts) {
      // Interrupted work isn't resumed.
      for (const message of messages) if (message.status === 'pending') message.status = 'failed';
    }
    for (const [token, session] of kept.sessions) state.sessions.set(token, session);
    for (const [id, type] of kept.uploadTypes) this.keepUpload(state, id, type);
    for (const [id, file] of kept.results) results.files.set(id, file);
    for (const [id, job] of kept.jobs) jobs.set(id, job);
  }

  /** The bytes stay on the disk until they are asked for. */
  private keepUpload(state: ServiceState, id: string, type: string): void {
    const file = join(this.folder, 'uploads', id);
    state.uploads.set(id, {
      type,
      get bytes() {
        return Uint8Array.from(readFileSync(file));
      },
    });
    this.savedUploads.add(id);
  }
}
