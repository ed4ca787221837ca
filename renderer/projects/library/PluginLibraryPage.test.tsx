/*
 * Checks the plugin library as people use it: filtering, searching and starting plugins, with a
 * catalogue service, with one that fails and with none. `open` renders the page over a given
 * `PluginCatalog`, and the helpers below it find cards and their buttons by title. The editors
 * come from the real `BuiltinPluginRepository`, so their names and search texts are those of the
 * application. The last test covers the dismissal of hints, which lives in `localStorage`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { BuiltinPluginRepository } from '../../plugins/catalog/builtinPluginRepository';
import { PluginStartStore } from '../model/dialogStores';
import type { CatalogPluginSummary, PluginCatalog } from '../model/pluginCatalog';
import type { PluginDefinition } from '../model/pluginDefinition';
import { HelpHint } from './HelpHint';
import { PluginLibraryPage } from './PluginLibraryPage';

const builtins = new BuiltinPluginRepository();
const summary = (id: number, title: string, category: string, pluginType: string | null): CatalogPluginSummary => ({
  id,
  title,
  category,
  pluginType,
  pluginKey: title.toUpperCase(),
  sortNum: id,
  description: '',
  iconUrl: '',
  bannerUrl: '',
});
/**
 * The service's plugins come from `listCatalog`, the editors from `list`. A null plugin type, as
 * for Levels, marks something that the application can't run.
 */
const online: PluginCatalog = {
  list: () => builtins.list(),
  getByPluginType: async () => null,
  listCatalog: async () => [
    summary(1, 'Music', 'SOUND_GENERATION', 'sound.bgm'),
    summary(2, 'Levels', 'GAME_DESIGN', null),
  ],
};

/**
 * A new client for each call keeps cached answers of one test out of the next. Without `onStart`
 * the screen's default applies, and a start shows up in `PluginStartStore`.
 */
function open(plugins: PluginCatalog, onStart?: (pluginType: string) => void) {
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  render(
    <ServicesProvider services={{ plugins } as AppServices}>
      <QueryClientProvider client={queries}>
        <PluginLibraryPage onStart={onStart} />
      </QueryClientProvider>
    </ServicesProvider>,
  );
}

const user = userEvent.setup();
const click = (name: string) => user.click(screen.getByRole('button', { name }));
/**
 * The order is that of the document: the service's plugins first, then the editors. An empty page
 * gives an empty list instead of an error.
 */
const cards = () => screen.queryAllByRole('heading', { level: 3 }).map((title) => title.textContent);
const cardOf = (title: string) => screen.getByRole('heading', { name: title }).closest('article');
const buttonOf = (title: string) => cardOf(title)?.querySelector('button') as HTMLButtonElement;

beforeEach(() => {
  localStorage.clear();
  PluginStartStore.getState().close();
});

it("shows the service's plugins and the editors by category and search", async () => {
  open(online);
  // Catalogue and editors are loaded by separate queries, so both are awaited before the cards are
  // read at once.
  await screen.findByText('Music');
  await screen.findByText('Code Editor');
  expect(cards()).toEqual(['Music', 'Levels', 'Code Editor', 'Sprite Editor']);
  await click('Sound');
  expect(cards()).toEqual(['Music']);
  await click('2D');
  expect(cards()).toEqual(['Sprite Editor']);
  await click('Vibe Coding');
  // The space in front must not spoil the match, and the category chosen before still applies. The
  // `?` typed later is added to this text, and then nothing matches.
  await user.type(screen.getByRole('searchbox', { name: 'Search plugins' }), ' Godot');
  expect(cards()).toEqual(['Code Editor']);
  await user.type(screen.getByRole('searchbox'), '?');
  expect(screen.getByText('No plugins match')).toBeDefined();
});

it('starts what the application can run', async () => {
  open(online);
  await screen.findByText('Levels');
  expect(buttonOf('Levels')).toMatchObject({ disabled: true, textContent: 'Web only' });
  await user.click(buttonOf('Music'));
  expect(PluginStartStore.getState()).toMatchObject({ isOpen: true, pluginType: 'sound.bgm' });
});

it('has the editors at hand while the catalogue is out of reach', async () => {
  const onStart = vi.fn();
  // Just the catalogue fails; `list` still answers, so the editors must stay usable below the
  // error.
  open({ ...online, listCatalog: () => Promise.reject(new Error('No connection.')) }, onStart);
  await screen.findByText('Could not load the plugin catalog.');
  await user.click(buttonOf('Sprite Editor'));
  expect(onStart).toHaveBeenCalledExactlyOnceWith('sprite.sprite_editor');
});

it('lists the known plugins where there is no service', async () => {
  const [editor] = (await builtins.list()) as [PluginDefinition];
  const sound = { ...editor, pluginType: 'sound.sfx', displayName: 'Effects', category: 'sound' as const };
  const offered = { ...sound, manifest: { ...editor.manifest, pluginKind: undefined } };
  const later = { ...offered, pluginType: 'sound.choir', displayName: 'Choir', availability: 'coming_soon' as const };
  // There is no `listCatalog` here, so the cards must come from `list`. Choir, which is still to
  // come, is shown like a plugin without a type: its button says `Web only`.
  open({ list: async () => [editor, offered, later], getByPluginType: async () => null });
  await screen.findByText('Effects');
  await click('Sound');
  expect(cards()).toEqual(['Effects', 'Choir']);
  expect(buttonOf('Effects').disabled).toBe(false);
  expect(buttonOf('Choir').textContent).toBe('Web only');
});

// The stored values are a missing key, JSON that isn't a list, a list with a number in it, and
// broken JSON. None of them may stop the hint from showing at first or the dismissal from being
// saved.
it.each([undefined, '{"not":"a list"}', '[5, "other.v1"]', '{'])(
  'keeps a dismissed hint away, with %j in the storage',
  async (stored) => {
    if (stored !== undefined) localStorage.setItem('quorvel.help.v1', stored);
    const hints = (
      <>
        <HelpHint id="a.v1" title="First" description="" />
        <HelpHint id="b.v1" title="Second" description="" />
      </>
    );
    const { unmount } = render(hints);
    await user.click(screen.getAllByRole('button', { name: 'Dismiss' })[0] as HTMLElement);
    expect(screen.queryByText('First')).toBeNull();
    unmount();
    // A new mount reads the storage again, so this proves that the dismissal was saved and not
    // just kept in the component's state.
    render(hints);
    expect(screen.queryByText('First')).toBeNull();
    expect(screen.getByText('Second')).toBeDefined();
  },
);
