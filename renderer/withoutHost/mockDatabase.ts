import type { Artifact } from '../projects/model/artifact';
import { DEMO_ASSETS, DEMO_FOLDERS, DEMO_JOBS, DEMO_PROJECTS, DEMO_WORK_CHANNELS } from './demoContent';

/** The records of a page without the desktop shell. They last as long as the page and start with the demo content. */
export class MockDatabase {
  projects = [...DEMO_PROJECTS];
  folders = [...DEMO_FOLDERS];
  workChannels = [...DEMO_WORK_CHANNELS];
  assets = [...DEMO_ASSETS];
  queue = [...DEMO_JOBS];
  artifacts: Artifact[] = [];
}
