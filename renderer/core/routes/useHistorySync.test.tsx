import { fireEvent, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { guardedNavigate, pluginGuardedNavigate } from '../guards/guardedNavigate';
import { useCodeEditorGuard } from '../guards/useCodeEditorGuard';
import { usePluginWorkspaceGuard } from '../guards/usePluginWorkspaceGuard';
import { InAppLink } from './InAppLink';
import { navigateTo, replacingEntry } from './navigateTo';
import { NavigationStore } from './navigationStore';
import { loginPathWithRedirect, routeRequiresAuth, sanitizeRedirect } from './routeAccess';
import { routeToBrowserPath } from './routePaths';
import { useHistorySync } from './useHistorySync';

const navigation = NavigationStore.getState();
const spriteGuard = usePluginWorkspaceGuard.getState();
const codeGuard = useCodeEditorGuard.getState();
const route = () => NavigationStore.getState().route;
const address = () => window.location.pathname + window.location.search;

function open(path: string) {
  window.history.pushState(null, '', path);
  return renderHook(() => useHistorySync());
}

async function goBack() {
  const popped = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  window.history.back();
  await popped;
}

afterEach(() => {
  spriteGuard.unregister('prj_1:sprite.sprite_editor');
  codeGuard.unregister('prj_1:code.godot');
});

describe('without unsaved work', () => {
  it('reads the address, then keeps it in step in both directions', async () => {
    const { unmount } = open('/projects/prj_1?category=3d');
    expect(route()).toMatchObject({ projectId: 'prj_1', workspaceTab: '3d' });

    const entries = window.history.length;
    navigation.goRecents();
    expect(address()).toBe('/recents');
    expect(window.history.length).toBe(entries + 1);
    navigateTo('/notice?page=2', true);
    expect(address()).toBe('/notice?page=2');
    replacingEntry(() => navigation.openProject('prj_2'));
    navigateTo('/notice?page=2', true);
    expect(window.history.length).toBe(entries + 1);
    navigation.openGlobal('queue');
    expect(window.history.length).toBe(entries + 2);

    await goBack();
    expect(route()).toEqual({ name: 'public', pathname: '/notice', search: 'page=2' });
    expect(address()).toBe('/notice?page=2');

    unmount();
    navigation.goHome();
    expect(address()).toBe('/notice?page=2');
  });

  it('shows the library for a plugin page of the web site', () => {
    open('/plugin/42');
    expect(route()).toEqual({ name: 'global', section: 'library' });
    expect(address()).toBe('/library');
  });

  it('writes no address of another host', () => {
    open('/');
    navigateTo('/.//evil.example/x');
    expect(route()).toMatchObject({ name: 'public' });
    expect(address()).toBe('/evil.example/x');
  });

  it('leads a signed-out visitor back to the page that was asked for', () => {
    const wanted = '/projects/prj_1?category=3d&plugin=three_d.ai_maker';
    const signedOut = open(wanted);
    expect(routeRequiresAuth(route())).toBe(true);
    // The steps of the shell: to the sign-in page, a fresh shell with the new account, and back.
    navigateTo(loginPathWithRedirect(routeToBrowserPath(route())), true);
    signedOut.unmount();
    renderHook(() => useHistorySync());
    const login = route();
    if (login.name !== 'public') throw new Error('not on the sign-in page');
    expect(login.pathname).toBe('/auth/login');
    navigateTo(sanitizeRedirect(new URLSearchParams(login.search).get('redirect')), true);
    expect(address()).toBe(wanted);
    expect(route()).toMatchObject({ projectId: 'prj_1', workspaceTab: '3d', pluginType: 'three_d.ai_maker' });
  });
});

describe('with an unsaved sprite', () => {
  beforeEach(() => {
    spriteGuard.register('prj_1:sprite.sprite_editor', { isDirty: () => true });
  });

  it('stays where it is until the user answers, and asks once', () => {
    open('/projects/prj_1?category=sprite-editor');
    const shown = route();

    navigation.goProjects();
    expect(usePluginWorkspaceGuard.getState().promptOpen).toBe(true);
    expect([route(), address()]).toEqual([shown, '/projects/prj_1?category=sprite-editor']);
    spriteGuard.cancelPrompt();
    expect(route()).toBe(shown);

    // The newest navigation counts. The shell's own pass the guards before they change the route, as this one does.
    navigation.goProjects();
    guardedNavigate(navigation.goRecents);
    spriteGuard.confirmDiscard();
    expect(usePluginWorkspaceGuard.getState().promptOpen).toBe(false);
    expect([route(), address()]).toEqual([{ name: 'recents' }, '/recents']);

    // That was one answer for one navigation.
    pluginGuardedNavigate(() => navigation.openProject('prj_1'));
    expect(route()).toEqual({ name: 'recents' });
    spriteGuard.confirmDiscard();
    expect(route()).toMatchObject({ name: 'project' });
    navigation.goHome();
    expect(usePluginWorkspaceGuard.getState().promptOpen).toBe(true);
  });

  it('holds the back button too', async () => {
    window.history.pushState(null, '', '/queue');
    open('/projects/prj_1?category=sprite-editor');
    await goBack();
    expect([route().name, address()]).toEqual(['project', '/projects/prj_1?category=sprite-editor']);
    spriteGuard.confirmDiscard();
    expect([route(), address()]).toEqual([{ name: 'global', section: 'queue' }, '/queue']);
  });

  it('asks nothing where nobody leaves', async () => {
    open('/projects/prj_1?category=2d');
    const entries = window.history.length;
    navigation.setProjectWorkspaceTab('2d');
    navigation.openProject('prj_1');
    expect([usePluginWorkspaceGuard.getState().promptOpen, window.history.length]).toEqual([false, entries]);
    navigation.setProjectWorkspaceTab('3d');
    expect(usePluginWorkspaceGuard.getState().promptOpen).toBe(true);
  });

  it('asks about code first, then about the sprite', () => {
    let dirty = ['main.gd'];
    const discardAll = () => (dirty = []);
    codeGuard.register('prj_1:code.godot', { getDirtyNames: () => dirty, saveAll: async () => {}, discardAll });
    open('/projects/prj_1?category=code-editor');
    guardedNavigate(navigation.goHome);
    expect(usePluginWorkspaceGuard.getState().promptOpen).toBe(false);
    codeGuard.confirmDiscard();
    expect([dirty, usePluginWorkspaceGuard.getState().promptOpen]).toEqual([[], true]);
    expect(route()).toMatchObject({ name: 'project' });
    spriteGuard.confirmDiscard();
    expect(route()).toEqual({ name: 'home' });
  });
});

it('asks once about code whose workspace has not been drawn again since the discard', () => {
  const getDirtyNames = () => ['main.gd'];
  codeGuard.register('prj_1:code.godot', { getDirtyNames, saveAll: async () => {}, discardAll: () => {} });
  open('/projects/prj_1?category=code-editor');
  guardedNavigate(navigation.goHome);
  codeGuard.confirmDiscard();
  expect([route(), useCodeEditorGuard.getState().promptOpen]).toEqual([{ name: 'home' }, false]);
});

describe('InAppLink', () => {
  it('follows a plain click inside the application and leaves the others to the browser', () => {
    open('/');
    const openWindow = vi.spyOn(window, 'open').mockReturnValue(null);
    render(
      <>
        <InAppLink href="/notice">Notices</InAppLink>
        <InAppLink href="/recents" onClick={(event) => event.preventDefault()}>
          Handled
        </InAppLink>
        <InAppLink href="https://maker.example/terms">Terms</InAppLink>
      </>,
    );
    const followed = (name: string, init?: MouseEventInit) => !fireEvent.click(screen.getByText(name), init);
    expect(followed('Notices', { ctrlKey: true })).toBe(false);
    expect(address()).toBe('/');
    expect(followed('Notices')).toBe(true);
    followed('Handled');
    expect(address()).toBe('/notice');
    expect(followed('Terms')).toBe(true);
    expect(openWindow).toHaveBeenCalledExactlyOnceWith('https://maker.example/terms', '_blank', 'noopener,noreferrer');
    expect(address()).toBe('/notice');
    openWindow.mockRestore();
  });
});
