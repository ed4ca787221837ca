/*
 * Runs the curation workspace as a user would, from the prompt through assembly, choice of pieces
 * and history to export and saving. The curation services and the library catalog are the
 * application's own, while the vault, projects, saving and remote files are small fakes. Each test
 * renders `workspace` inside these services and finds things by their visible names. Rendering it
 * again with another kind swaps the plugin in the same tree, which shows what is kept and what
 * starts anew.
 */
import { act, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Entitlements } from '../../account/auth/member';
import { createCurationServices } from '../../boot/createCurationServices';
import { type AppServices, ServicesProvider } from '../../core/services';
import { definePlugin } from '../../plugins/catalog/definePlugin';
import { useInQueueStore } from '../../plugins/handoff/handOffStores';
import type { LocalVaultAsset } from '../../projects/model/localVault';
import type { CurationKind } from '../../projects/model/pluginDefinition';
import { LibraryCatalog } from '../../projects/vault/libraryCatalog';
import { HostedPluginWorkspace } from '../../shell/main/HostedPluginWorkspace';
import { formatShortDate, switchUiLanguage } from '../../text';
import { createCurationSession } from './session/curationRecord';

/**
 * The required model and the optional document differ on purpose: the export checklist shows the
 * first as pending and the second as ready from the start.
 */
const pluginOf = (curationKind: CurationKind) =>
  definePlugin({
    pluginType: `three_d.${curationKind}_curation`,
    displayName: `${curationKind} library`,
    shortDescription: '',
    availability: 'available',
    outputs: [
      { key: 'model', label: 'Hero', kind: 'model3d', required: true, multiple: false },
      { key: 'sheet', label: 'Notes', kind: 'document', required: false, multiple: false },
    ],
    manifest: {
      pluginKind: 'curation',
      curationKind,
      supportedInputModes: ['prompt_only'],
      workspaceLayoutType: 'ThreeDLibraryCurationWorkspace',
      supportedExportAdapters: [],
    },
  });

// Pictures pass through as they are, without being decoded or converted.
vi.mock('../../plugins/media/pictures/referencePicture', () => ({ usablePicture: async (file: File) => file }));

let viewer: Entitlements;
let services: ReturnType<typeof createServices>;

/**
 * The fakes come after the spread, so they win over a service of the same name.
 */
function createServices() {
  return {
    ...createCurationServices(),
    libraryCatalog: new LibraryCatalog({ getEntitlements: async () => viewer }),
    localVault: {
      getById: async (id: string) => ({ id, origin: { url: `https://x/${id}.glb` } }) as LocalVaultAsset,
      resolveSrc: ({ origin }: LocalVaultAsset) => origin?.url ?? null,
    },
    projects: { getById: async () => ({ id: 'prj_1', storageMode: 'local', quorvelRootPath: '/games/Moon' }) },
    persistCoordinator: { persistArtifact: vi.fn() },
    remoteAssets: { readBlob: vi.fn(async () => new Blob(['x'], { type: 'image/png' })) },
  };
}

/**
 * Reads `services` when called, so a second call within a test gets the same object and the
 * sessions stored in it.
 */
const workspace = (kind: CurationKind = 'character') => {
  const plugin = pluginOf(kind);
  return (
    <ServicesProvider services={services as unknown as AppServices}>
      <HostedPluginWorkspace projectId="prj_1" pluginType={plugin.pluginType} plugin={plugin} pluginSelector={null} />
    </ServicesProvider>
  );
};

beforeEach(() => {
  viewer = { plan: 'free', region: 'KR', ageVerified: false };
  // New services for each test, so no session or recorded call is left from the one before.
  services = createServices();
  // A fixed URL by which the last test recognises the picture.
  URL.createObjectURL = () => 'blob:picture';
  URL.revokeObjectURL = () => {};
});
afterEach(() => switchUiLanguage('en'));

/**
 * Waits for the button to appear, so `press` can follow a step that is still loading.
 */
const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>('button', { name });
const press = async (name: string | RegExp) => userEvent.click(await button(name));
/** The tiles of the history, each as what it says. */
const tiles = () => screen.getAllByRole('listitem').map((tile) => tile.textContent ?? '');
/**
 * Finds exactly one element with the text, and it must be the badge itself.
 */
const badge = async (text: string) => expect((await screen.findByText(text)).dataset.ui).toBe('badge');

it('curates a character from its description to its export', async () => {
  render(workspace());
  await screen.findByText('Create or load a model to preview it here.');
  // The spaces around the prompt are typed on purpose: the history below shows it trimmed.
  await userEvent.type(await screen.findByRole('textbox', { name: 'Prompt' }), ' Airship mechanic ');
  await press('Generate / Curate Candidate');
  await screen.findByText('Keywords: pbr, auto, airship, mechanic');
  await press('Assemble base character');
  // A function, because the button is looked up afresh after the views have changed.
  const hair = () => within(screen.getByRole('group', { name: 'hair' })).getByRole('button', { name: 'female ani' });
  // The button goes away when the assembly is done.
  await waitFor(() => expect(screen.queryByText('Assemble base character')).toBeNull());

  // Nothing of it was looked at yet: it can't be ready.
  await press('Export');
  await badge('Assembled');
  await press('Mark ready for export');
  // The press before this had no effect: the state is still "Assembled", and export opens only
  // after a piece was chosen.
  expect((await button('Send to Exports')).disabled).toBe(true);
  await press('Create');
  await userEvent.click(hair());
  await waitFor(() => expect(hair().ariaPressed).toBe('true'));

  await press('Export');
  await badge('Customizing');
  await press('Mark ready for export');
  await badge('Ready for export');
  expect((await button('Mark ready for export')).disabled).toBe(true);
  await press('Send to Exports');
  await badge('Exported');

  await press('History');
  const today = formatShortDate(Date.now());
  // Newest first. `textContent` joins the parts of a tile without spaces, so label, state, title
  // and date run together. The snapshot counts 0 slots because it was taken before the hair was
  // chosen.
  expect(tiles().slice(0, 4)).toEqual([
    `SnapshotRestoreAssembled${today} · 0 slot(s)`,
    `ExportqueuedExport → Unity${today}`,
    `Selectedkepthair: female ani${today}`,
    `RuncompletedAssembly run${today}`,
  ]);
  expect(tiles()).toContain(`InputinputAirship mechanic${today}`);
  // Restoring the snapshot takes back the choice of hair made after it.
  await press(/^Snapshot/);
  await press('Create');
  await waitFor(() => expect(hair().ariaPressed).toBe('false'));
});

it('begins with an empty history, and with what the plugin leaves open for the export', async () => {
  render(workspace());
  await press('History');
  // Waits for the session to load; its creation is then the only entry.
  await waitFor(() => expect(tiles()).toEqual([`InputnewPrompt OnlyCreated ${formatShortDate(Date.now())}`]));
  await press('Export');
  expect(tiles()).toEqual([
    'Required parts selectedAction',
    'Texture set readyPending',
    'Bake requiredPending',
    'Hero (3D Model)Pending',
    'Notes (Document)Ready',
  ]);
});

it('shows the library’s entries that can be used, and on request the others with the reason', async () => {
  const { rerender } = render(workspace());
  await press('Library');
  await screen.findByText('Base Body — Male (PBR)');
  // Bodies 4 and 8 are left out as incompatible.
  expect(tiles()).toEqual([
    'Base Body — Male (PBR)',
    'Base Body — Female (Anime)',
    ...[3, 5, 6, 7].map((number) => `Body ${number}`),
  ]);
  await userEvent.click(screen.getByRole('switch', { name: 'Show incompatible' }));
  // The hidden entries return to their own places: after the two named bodies come 3 to 8, so 4 is
  // at index 3 and 8 at index 7.
  expect([tiles()[3], tiles()[7]]).toEqual(['IncompatibleBody 4', 'IncompatibleBody 8']);

  await press('Filter options');
  await userEvent.click(screen.getByRole('checkbox', { name: 'Owned' }));
  // Closing drops the tick instead of applying it.
  await press('Close filters');
  await press('Filter options');
  expect(screen.getByRole<HTMLInputElement>('checkbox', { name: 'Owned' }).checked).toBe(false);
  await press('Hair');
  // Choosing another category closes the filters as well.
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(screen.getByPlaceholderText('Search Complete…')).toBeDefined();
  expect(tiles()[2]).toBe('Hair 3');

  rerender(workspace('environment'));
  await press('Biome');
  await waitFor(() => expect(tiles()).toEqual([2, 3, 5, 6].map((number) => `Biome ${number}`)));
  await userEvent.click(screen.getByRole('switch', { name: 'Show incompatible' }));
  // The reason differs here: the viewer has the free plan, and this kit asks for an upgrade.
  expect(tiles()[0]).toBe('UpgradeDungeon Modular Kit');
});

it('follows the plugin that is opened in its place, and keeps the view', async () => {
  const { rerender } = render(workspace());
  await press('Character Preset');
  rerender(workspace('prop'));
  await button('Manual Build');
  await userEvent.type(screen.getByRole('textbox', { name: 'Prompt' }), 'Lantern');
  expect(screen.queryByText('Style Family')).toBeNull();
  await press('Export');
  rerender(workspace('environment'));
  // Appears without another press on "Export": the open view outlasts the change of plugin.
  await screen.findByText('Layout chosen');
  await press('Create');
  // "Lantern" was typed for the prop and must not follow into the environment.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Prompt' }).value).toBe('');
  await act(() => switchUiLanguage('ko'));
  expect(screen.getByRole('button', { name: '바이옴' })).toBeDefined();
});

it('says why a model wasn’t saved, and lets people try again', async () => {
  const persist = services.persistCoordinator.persistArtifact;
  // The first attempt fails and the second succeeds, in the order in which they are queued here.
  persist.mockRejectedValueOnce(new Error('The disk is full.'));
  persist.mockResolvedValueOnce({ writtenPath: '/games/Moon/3d/model.fbx' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  render(workspace());
  await press('Export');
  const { getById } = services.projects;
  let find = () => {};
  // A promise runs its function at once, so `find` is already the real resolver when it is called
  // below.
  const isFound = new Promise<void>((resolve) => (find = resolve));
  // Holds the project back until `find()`, so the dialog opens and "Save" is pressed while it is
  // still being read.
  services.projects.getById = () => isFound.then(getById);
  await press('Save model…');
  // From the start, though the project is still being read.
  expect(screen.getByRole<HTMLInputElement>('radio', { name: /This WorkChannel folder/ }).checked).toBe(true);
  await press('Save');
  find();
  expect((await screen.findByRole('alert')).textContent).toBe('The disk is full.');
  // The dialog stayed open with the error, so the same button tries again.
  await press('Save');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  // Looks at the second attempt, and only at the fields named here.
  expect(persist).toHaveBeenLastCalledWith(
    expect.objectContaining({
      fieldKey: 'model',
      kind: 'model3d',
      label: 'Curated model (FBX)',
      fileName: 'model.fbx',
      sourceUrl: 'models/character.fbx',
      destination: { kind: 'plugin' },
    }),
  );
  vi.restoreAllMocks();
});

it('shows the model that an earlier session kept, and takes a picture that another plugin sends', async () => {
  const context = { projectId: 'prj_1', pluginType: 'three_d.character_curation' };
  // Saved before rendering, under the same project and plugin type that the workspace opens with.
  await services.curationSessions.save({ ...createCurationSession(context), previewLocalAssetId: 'la_1' });
  // Puts the picture in the queue as if another plugin had just sent it to this one.
  useInQueueStore.setState({
    pending: {
      ...context,
      output: { id: 'out_1', name: 'hero.png', kind: 'image', seed: 1, aspect: 1, url: 'https://x/hero' },
    },
  } as never);
  render(workspace());
  await screen.findByText('Character viewport');
  // The source is the local object URL, so the picture was read through `remoteAssets` and isn't
  // linked from its remote address.
  expect((await screen.findByRole<HTMLImageElement>('img', { name: 'hero.png' })).src).toBe('blob:picture');
});
