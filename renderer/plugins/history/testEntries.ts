// Entries, outputs and channels for tests.
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { ProjectPluginContext } from '../workspaces/projectPluginContext';

export const output = (given: Partial<MediaHistoryOutput> = {}): MediaHistoryOutput => ({
  id: 'out_1',
  name: 'hero.png',
  kind: 'image',
  seed: '',
  aspect: '1:1',
  ...given,
});

export const entry = (given: Partial<MediaHistoryEntry> = {}): MediaHistoryEntry => ({
  id: 'msg_1',
  createdAt: '2026-06-18T14:20:00Z',
  inputs: { prompt: '', referenceCount: 0, dropdowns: {}, curation: {} },
  outputs: [],
  creditCost: 0,
  ...given,
});

export const channel = (pluginType: string): ProjectPluginContext => ({
  scopeKey: `prj_1:${pluginType}`,
  projectId: 'prj_1',
  pluginType,
  category: 'image',
  name: 'Artwork',
  inputMode: 'prompt_only',
});
