import { act, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { createProject, type Project } from '../../projects/model/project';
import type { PersistArtifactRequest } from '../../projects/model/projectServices';
import type { PlanningDocument } from '../planning/planningAgent';
import { PlanningDocumentsPanel } from './PlanningDocumentsPanel';

const FOLDER = '/p/Sky/game-design';
const version = (number: number, isCurrent: boolean) => ({
  version: number,
  createdAt: '',
  downloadUrl: `https://files/${number}`,
  isCurrent,
  changeSummary: `Change ${number}`,
});
const gdd: PlanningDocument = {
  id: '57',
  name: 'GDD.md',
  markdown: '# Now',
  version: 2,
  updatedAt: '',
  downloadUrl: 'https://files/2',
  versions: [version(1, false), version(2, true)],
};

let disk: FaultyFileSystem;
let project: Project;
const persistArtifact = vi.fn(async ({ fileName, textContents = '' }: PersistArtifactRequest) => {
  const writtenPath = await disk.writeTextFile(`${FOLDER}/${fileName}`, textContents);
  return { writtenPath: writtenPath && `${FOLDER}/${fileName}` };
});
beforeEach(() => {
  disk = new FaultyFileSystem();
  project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p/Sky' });
  persistArtifact.mockClear();
});

function renderPanel(given: Partial<Parameters<typeof PlanningDocumentsPanel>[0]> = {}) {
  const services = {
    projects: { getById: async () => project },
    artifacts: { listByProjectPlugin: async () => [] },
    persistCoordinator: { persistArtifact },
    scopedFs: disk,
  } as unknown as AppServices;
  const { channel, plugin } = { channel: { projectId: project.id }, plugin: {} } as PluginWorkspaceProps;
  const panel = (more: typeof given) => (
    <ServicesProvider services={services}>
      <PlanningDocumentsPanel
        channel={channel}
        plugin={plugin}
        documents={[gdd]}
        activeDocumentId="57"
        writtenDocumentId={null}
        loading={false}
        onLoadVersionMarkdown={async () => '# Before'}
        onSelect={() => {}}
        onRename={async () => {}}
        onDelete={async () => {}}
        {...given}
        {...more}
      />
    </ServicesProvider>
  );
  const { rerender } = render(panel({}));
  return (more: typeof given) => rerender(panel(more));
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const press = (name: string) => userEvent.click(button(name));
const isSaved = () => screen.queryByRole('img', { name: 'Saved locally' }) !== null;

it('saves a version into the project once, and marks it', async () => {
  renderPanel();
  await screen.findByRole('heading', { name: 'Now' });
  expect(isSaved()).toBe(false);
  const download = async () => {
    await press('Download document');
    // Once the project is read.
    const here = () => screen.getByRole<HTMLInputElement>('radio', { name: 'This WorkChannel folder' });
    await waitFor(() => expect(here().disabled).toBe(false));
    await press('Save');
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  };
  await download();
  expect(disk.texts()).toEqual({ [`${FOLDER}/GDD__3537_v2.md`]: '# Now' });
  await waitFor(() => expect(isSaved()).toBe(true));
  await download();
  expect(persistArtifact).toHaveBeenCalledOnce();

  persistArtifact.mockRejectedValueOnce(new Error('full'));
  await userEvent.click(screen.getByRole('combobox', { name: 'Document version' }));
  await userEvent.click(screen.getByRole('option', { name: 'v1' }));
  await screen.findByText('v1: Change 1');
  await press('Download document');
  await press('Save');
  expect((await screen.findByRole('alert')).textContent).toBe('Could not load or update the document.');
});

it('offers an older version again when it could not be loaded', async () => {
  const onLoadVersionMarkdown = vi.fn(async () => '# Before');
  onLoadVersionMarkdown.mockRejectedValueOnce(new Error('gone'));
  renderPanel({ onLoadVersionMarkdown });
  await userEvent.click(screen.getByRole('combobox', { name: 'Document version' }));
  await userEvent.click(screen.getByRole('option', { name: 'v1' }));
  await screen.findByRole('alert');
  expect(button('Download document').disabled).toBe(true);
  await press('Retry');
  await screen.findByRole('heading', { name: 'Before' });
  expect(onLoadVersionMarkdown).toHaveBeenCalledWith('https://files/1');
  expect(button('Download document').disabled).toBe(false);
});

it('renames the current version, and keeps the new name in its field when that fails', async () => {
  const onRename = vi.fn(async (_id: string, _version: number, _name: string) => {});
  onRename.mockRejectedValueOnce(new Error('stale'));
  renderPanel({ onRename });
  const field = () => screen.queryByRole<HTMLInputElement>('textbox', { name: 'Document name' });
  await press('Rename document');
  await userEvent.keyboard('{Enter}');
  expect(field()).toBeNull();
  expect(document.activeElement).toBe(button('Rename document'));
  await press('Rename document');
  await userEvent.clear(field()!);
  await userEvent.keyboard(' Islands {Enter}');
  expect((await screen.findByRole('alert')).textContent).toBe('Could not load or update the document.');
  expect(field()?.value).toBe(' Islands ');
  await userEvent.keyboard('{Enter}');
  await waitFor(() => expect(field()).toBeNull());
  expect(document.activeElement).toBe(button('Rename document'));
  expect(onRename.mock.calls).toEqual([
    ['57', 2, 'Islands'],
    ['57', 2, 'Islands'],
  ]);
});

it('deletes a document once it is sure', async () => {
  const onDelete = vi.fn(async (_id: string, _version: number) => {});
  onDelete.mockRejectedValueOnce(new Error('stale'));
  renderPanel({ onDelete });
  const dialog = () => screen.queryByRole('dialog');
  const confirm = () => userEvent.click(screen.getAllByRole('button', { name: 'Delete document' }).at(-1)!);
  await press('Delete document');
  await confirm();
  await waitFor(() => expect(dialog()?.textContent).toContain('undone. Could not load or update the document.'));
  await confirm();
  await waitFor(() => expect(dialog()).toBeNull());
  expect(onDelete).toHaveBeenLastCalledWith('57', 2);
});

it('leaves a document alone while the agent writes it', async () => {
  const change = renderPanel({ writtenDocumentId: '57', documents: [{ ...gdd, versions: [], version: 0 }] });
  const disabled = () =>
    ['Rename document', 'Download document', 'Delete document'].map((name) => button(name).disabled);
  expect(disabled()).toEqual([true, true, true]);
  await act(async () => change({ writtenDocumentId: null, documents: [gdd] }));
  expect(disabled()).toEqual([false, false, false]);
});
