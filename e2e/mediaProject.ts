import { join } from 'node:path';
import { Application, keptRecord, savedFiles, waitFor } from './application';

/** The tab that a plugin works in, by the first part of its type; all others make pictures. */
const tabs: Record<string, string> = { planning: 'game-design', code: 'code-editor', three_d: '3d', sound: 'sound' };

interface HistoryEntry {
  id: string;
  inputs: { prompt: string };
  outputs: { name: string; animated?: boolean }[];
}

interface Conversations {
  sessions: { conversationEvents: { message?: { text: string } }[] }[];
}

/** A new project in a folder, and how people work there with the plugins. */
export class MediaProject {
  private constructor(
    readonly app: Application,
    readonly id: string,
    readonly folder: string,
  ) {}

  static async start(): Promise<MediaProject> {
    return MediaProject.create(await Application.launch());
  }

  static async create(app: Application, name?: string): Promise<MediaProject> {
    const { id, folder } = await app.createProject(name);
    return new MediaProject(app, id, folder);
  }

  readonly button = (name: string | RegExp) => this.app.page.getByRole('button', { name, exact: true }).first();
  readonly prompt = () => this.app.page.getByRole('textbox', { name: 'Prompt' });
  readonly generateButton = () => this.button(/^Generate - \d+$/);

  readonly visitPlugin = (pluginType: string): Promise<void> => {
    const tab = tabs[pluginType.split('.')[0]!] ?? '2d';
    return this.app.visit(`/projects/${this.id}?category=${tab}&plugin=${pluginType}`);
  };

  /** For plugins that make pictures, models or sounds. */
  readonly openPlugin = async (pluginType: string): Promise<void> => {
    await this.visitPlugin(pluginType);
    const { page } = this.app;
    const opened = pluginType.startsWith('three_d')
      ? page.getByRole('toolbar')
      : page.getByRole('tab', { name: 'Workspace' });
    await opened.waitFor();
  };

  readonly generate = async (text: string): Promise<void> => {
    await this.prompt().fill(text);
    await waitFor(() => this.generateButton().isEnabled(), 'the button');
    await this.prompt().press('Enter');
  };

  /** The files that were saved. */
  readonly results = (tab = '2d') => savedFiles(join(this.folder, tab));

  /** The jobs of all projects, newest first. */
  readonly jobs = () =>
    keptRecord<{ jobs: { status: string; pluginType: string }[] }>(join(this.app.userDataDir, 'quorvel.queue.json'))
      ?.jobs ?? [];

  readonly history = (pluginType: string) =>
    keptRecord<{ entries: HistoryEntry[] }>(join(this.folder, `.quorvel/plugins/${pluginType}/history.json`))
      ?.entries ?? [];

  /** What the project keeps of the conversations with an agent. */
  readonly said = (pluginType: string): string[] => {
    const file = keptRecord<Conversations>(join(this.folder, `.quorvel/plugins/${pluginType}/chat.json`));
    const events = file?.sessions.flatMap(({ conversationEvents }) => conversationEvents) ?? [];
    return events.flatMap(({ message }) => message?.text ?? []);
  };
}
