import { join } from 'node:path';
import { Application, keptRecord, savedFiles, waitFor } from './application';

/** The application with a new project in a folder, and how people work there with what makes images and sounds. */
export class MediaProject {
  private constructor(
    readonly app: Application,
    readonly folder: string,
    private readonly id: string,
  ) {}

  static async start(): Promise<MediaProject> {
    const app = await Application.launch();
    const { folder, id } = await app.createProject();
    return new MediaProject(app, folder, id);
  }

  readonly button = (name: string | RegExp) => this.app.page.getByRole('button', { name, exact: true }).first();
  readonly prompt = () => this.app.page.getByRole('textbox', { name: 'Prompt' });
  readonly generateButton = () => this.button(/^Generate - \d+$/);

  readonly openPlugin = async (pluginType: string): Promise<void> => {
    const category = pluginType.startsWith('sound') ? 'sound' : pluginType.startsWith('three_d') ? '3d' : '2d';
    await this.app.visit(`/projects/${this.id}?category=${category}&plugin=${pluginType}`);
    await this.app.page.getByRole('tab', { name: category === '3d' ? 'Input' : 'Workspace' }).waitFor();
  };

  readonly generate = async (text: string): Promise<void> => {
    await this.prompt().fill(text);
    await waitFor(() => this.generateButton().isEnabled(), 'the button');
    await this.prompt().press('Enter');
  };

  /** The files that were saved. */
  readonly results = (tab = '2d') => savedFiles(join(this.folder, tab));

  /** The newest first. */
  readonly jobs = () =>
    keptRecord<{ jobs: { status: string; pluginType: string }[] }>(join(this.app.userDataDir, 'quorvel.queue.json'))
      ?.jobs ?? [];
}
