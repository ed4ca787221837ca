import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { Terminal } from '@xterm/xterm';
import type { ReactNode } from 'react';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { BRIDGE_CHANNELS, type PtySessionView } from '../../../shared/bridge';
import { type AppServices, ServicesProvider } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { gate } from '../../core/testing/gate';
import { SimulatedTerminal } from '../../withoutHost/simulatedTerminal';
import type { CodeTerminal, LineTerminalEvent } from '../model/codeServices';
import { CommandTerminalPanel } from './CommandTerminalPanel';
import { takeComposition } from './composition';
import { PtyTerminalPanel } from './PtyTerminalPanel';
import { PtySessions } from './ptySessions';
import { shellPrompt } from './shells';
import { takePaste } from './takePaste';

const ready = async () => {};

function openLines(terminal: CodeTerminal, live = false) {
  const services = { terminalForRoot: () => terminal } as unknown as AppServices;
  const { unmount } = render(
    <ServicesProvider services={services}>
      <CommandTerminalPanel rootPath="/game" live={live} prepareRoot={ready} />
    </ServicesProvider>,
  );
  return { unmount, user: userEvent.setup() };
}
const field = () => screen.findByRole<HTMLInputElement>('textbox');

it('prompts as each shell does', () => {
  expect(['powershell', 'cmd', 'bash'].map((shell) => shellPrompt(shell, 'C:\\a'))).toEqual([
    'PS C:\\a>',
    'C:\\a>',
    'C:\\a$',
  ]);
});

describe('CommandTerminalPanel', () => {
  it('runs commands, looks through them, and shows them again after a return', async () => {
    const terminal = new SimulatedTerminal();
    const { user, unmount } = openLines(terminal);
    const input = await field();
    screen.getByText('QUORVEL mock terminal — commands are simulated (web build).');
    await user.type(input, '{ArrowUp}echo one{Enter}');
    await user.type(input, 'CLEAR{Enter}');
    await user.type(input, 'echo 둘{Enter}');
    await screen.findByText('둘');
    await user.type(input, 'draft');
    const seen: string[] = [];
    for (const key of ['Up', 'Up', 'Up', 'Up', 'Down', 'Down', 'Down', 'Down']) {
      fireEvent.keyDown(input, { key: `Arrow${key}` });
      seen.push(input.value);
    }
    expect(seen).toEqual(['echo 둘', 'CLEAR', 'echo one', 'echo one', 'CLEAR', 'echo 둘', 'draft', 'draft']);

    await user.click(screen.getByRole('button', { name: 'New terminal' }));
    await user.click(screen.getByRole('menuitem', { name: 'Bash' }));
    await screen.findByRole('button', { name: 'Bash (2)' });
    expect((await field()).value).toBe('');
    await user.click(screen.getByRole('button', { name: 'Bash' }));
    expect((await field()).value).toBe('draft');

    unmount();
    openLines(terminal);
    await user.click(await screen.findByRole('button', { name: 'Bash' }));
    screen.getByText('/project$ echo one');
    const again = await field();
    await user.type(again, 'clear{Enter}');
    expect(screen.queryByText('/project$ echo one')).toBeNull();
    const [first] = await terminal.listSessions();
    expect((await terminal.snapshot(first?.id ?? '')).lines).toEqual([]);
  });

  it('joins a running command without losing or doubling a line, and can stop it', async () => {
    const terminal = new SimulatedTerminal();
    const { id } = await terminal.createSession('bash');
    let send: (event: LineTerminalEvent) => void = () => {};
    terminal.subscribe = (_, listener) => {
      send = listener;
      return () => {};
    };
    const line = (text: string) => send({ sessionId: id, kind: 'line', line: { kind: 'stdout', text } });
    terminal.snapshot = async () => {
      // The host sends this before it answers, so it is in the answer.
      line('1');
      return { lines: [{ kind: 'stdout', text: '1' }], cwd: '/game', busy: true };
    };
    const interrupt = vi.spyOn(terminal, 'interrupt');
    openLines(terminal, true);
    const input = await field();
    expect(input.placeholder).toBe('Running… (Ctrl+C to interrupt)');
    act(() => {
      line('2');
      line('3');
    });
    await screen.findByText('3');
    expect(screen.getAllByText(/^\d$/).map(({ textContent }) => textContent)).toEqual(['1', '2', '3']);
    fireEvent.keyDown(input, { key: 'c', code: 'KeyC', ctrlKey: true });
    expect(interrupt).toHaveBeenCalledOnce();
    act(() => send({ sessionId: id, kind: 'done', exitCode: 0, cwd: '/game/sub' }));
    screen.getByText('/game/sub$');
    expect(screen.queryByRole('button', { name: 'Stop' })).toBeNull();
  });
});

const Bottom = ({ children }: { children: ReactNode }) => <div className="bottom-panel">{children}</div>;

/** A host with sessions whose screens are texts. */
function installPtyHost(...names: string[]) {
  const sessions: PtySessionView[] = names.map((name, index) => ({
    id: `s${index + 1}`,
    root: '/game',
    shell: 'bash',
    name,
    exited: false,
  }));
  const snapshotGate = gate();
  const host = installFakeBridge(async ({ op, args }) => {
    if (op === 'ptyList') return [...sessions];
    if (op === 'ptyCreate') {
      const session: PtySessionView = {
        id: `s${sessions.length + 1}`,
        root: '/game',
        shell: 'bash',
        name: 'bash',
        exited: false,
      };
      sessions.push(session);
      return session;
    }
    if (op === 'ptyDispose') {
      const index = sessions.findIndex(({ id }) => id === args.id);
      if (index < 0) throw new Error('Terminal session unavailable');
      sessions.splice(index, 1);
    }
    if (op === 'ptySnapshot') {
      await snapshotGate.passed;
      return { ...sessions.find(({ id }) => id === args.id), data: 'screen\r\n', sequence: 5, cols: 80, rows: 24 };
    }
    return { ok: true };
  });
  const print = (sequence: number, sessionId = 's1') =>
    host.emit(BRIDGE_CHANNELS.codeTerminalEvent, { sessionId, kind: 'ptyData', data: `${sequence}\r\n`, sequence });
  return { ...host, sessions, print, snapshotGate };
}

describe('PtyTerminalPanel', () => {
  beforeAll(() => {
    // The emulator asks for the screen's density.
    window.matchMedia ??= () => ({ addListener() {}, removeListener() {} }) as unknown as MediaQueryList;
  });

  it('acknowledges what it has drawn, and goes on doing so when it is closed', async () => {
    const { argsOf, print, snapshotGate } = installPtyHost('bash');
    const { unmount } = render(<PtyTerminalPanel terminals={new PtySessions('/game', ready)} />);
    await screen.findByRole('button', { name: 'bash' });
    await waitFor(() => expect(argsOf('ptySnapshot')).toHaveLength(1));
    const acknowledged = () => argsOf('ptyAck').map(({ sequence }) => sequence);
    for (const sequence of [4, 5, 6]) print(sequence);
    expect(acknowledged()).toEqual([]);
    snapshotGate.open();
    await waitFor(() => expect(acknowledged()).toEqual([5, 6]));
    print(7);
    await waitFor(() => expect(acknowledged()).toEqual([5, 6, 7]));
    print(8);
    unmount();
    print(9);
    await waitFor(() => expect(acknowledged().slice(-2)).toEqual([8, 9]));
    expect(argsOf('ptyCreate')).toEqual([]);
    expect(argsOf('ptyDispose')).toEqual([]);
  });

  it('opens, names, watches, restarts and closes shells', async () => {
    const { argsOf, emit, snapshotGate } = installPtyHost();
    snapshotGate.open();
    const user = userEvent.setup();
    render(<PtyTerminalPanel terminals={new PtySessions('/game', ready)} />, { wrapper: Bottom });
    const tabs = screen.getByRole('group', { name: 'Terminals' });
    await within(tabs).findByRole('button', { name: 'bash' });
    await user.click(screen.getByRole('button', { name: 'Rename terminal' }));
    await user.keyboard('  테스트 {Enter}');
    await within(tabs).findByRole('button', { name: '테스트' });
    expect(argsOf('ptyRename')).toEqual([{ id: 's1', name: '테스트' }]);

    const channel = BRIDGE_CHANNELS.codeTerminalEvent;
    act(() => {
      emit(channel, { sessionId: 's1', kind: 'ptyStatus', cwd: '/game/a', commandExitCode: 3 });
      emit(channel, { sessionId: 's1', kind: 'ptyExit', exitCode: 3 });
    });
    expect(screen.getByRole('status', { name: 'Exit code: 3' }).title).toBe('Exit code');
    const ended = within(tabs).getByRole('button', { name: '테스트 (3)' });
    await waitFor(() => expect(ended.title).toBe('테스트 — /game/a'));
    await user.keyboard('{Enter}');
    expect(document.activeElement?.className).toBe('xterm-helper-textarea');
    expect(argsOf('ptyWrite')).toEqual([]);
    await user.click(screen.getByRole('button', { name: 'Restart terminal' }));
    await waitFor(() => expect(argsOf('ptyCreate')).toHaveLength(2));
    expect(argsOf('ptyDispose')).toEqual([{ id: 's1' }]);
    const close = await screen.findByRole('button', { name: 'Close bash' });
    for (let clicks = 0; clicks < 2; clicks++) fireEvent.click(close);
    await screen.findByText('No open terminals.');
    expect(argsOf('ptyDispose')).toHaveLength(2);
    expect(screen.queryByRole('alert')).toBeNull();
  });

  it('takes no keys for a shell that ended while nobody looked', async () => {
    const { sessions, argsOf, snapshotGate } = installPtyHost('build');
    Object.assign(sessions[0]!, { exited: true, exitCode: 0 });
    snapshotGate.open();
    const user = userEvent.setup();
    render(<PtyTerminalPanel terminals={new PtySessions('/game', ready)} />, { wrapper: Bottom });
    await user.click(await screen.findByRole('button', { name: 'build (0)' }));
    expect(document.activeElement?.className).toBe('xterm-helper-textarea');
    await user.keyboard('{Enter}');
    expect(argsOf('ptyWrite')).toEqual([]);
  });

  it('lets people type after all that they do to terminals', async () => {
    const { snapshotGate } = installPtyHost('build', 'tests');
    snapshotGate.open();
    const user = userEvent.setup();
    render(<PtyTerminalPanel terminals={new PtySessions('/game', ready)} />, { wrapper: Bottom });
    const steps: Record<string, string> = { Clear: '', build: '', 'Rename terminal': '{Escape}', 'Close tests': '' };
    for (const [name, keys] of Object.entries(steps)) {
      await user.click(await screen.findByRole('button', { name }));
      if (keys) await user.keyboard(keys);
      await waitFor(() => expect(document.activeElement?.className).toBe('xterm-helper-textarea'));
    }
  });

  it('shows the first terminal again, and no account those of another', async () => {
    const { argsOf, snapshotGate } = installPtyHost('build', 'tests');
    snapshotGate.open();
    const user = userEvent.setup();
    const tab = (name: string) => screen.findByRole('button', { name });
    const shown = () => screen.getAllByRole('button', { name: /^Close / }).map(({ ariaLabel }) => ariaLabel);
    const ana = new PtySessions('/game', ready);
    const { unmount } = render(<PtyTerminalPanel terminals={ana} />);
    await user.click(await tab('tests'));
    unmount();

    SessionStore.getState().setAccount('ben');
    const { unmount: leave } = render(<PtyTerminalPanel terminals={new PtySessions('/game', ready)} />);
    await tab('bash');
    expect(shown()).toEqual(['Close bash']);
    leave();

    SessionStore.getState().setAccount(null);
    render(<PtyTerminalPanel terminals={ana} />);
    expect((await tab('build')).closest('[data-active]')).not.toBeNull();
    expect(shown()).toEqual(['Close build', 'Close tests']);
    expect(argsOf('ptyCreate')).toHaveLength(1);
  });

  it('leaves no session behind that nobody has seen', async () => {
    const { argsOf } = installPtyHost();
    const prepared = gate();
    const { unmount } = render(<PtyTerminalPanel terminals={new PtySessions('/game', () => prepared.passed)} />);
    await waitFor(() => expect(argsOf('ptyList')).toHaveLength(1));
    unmount();
    prepared.open();
    await act(async () => {});
    expect(argsOf('ptyCreate')).toHaveLength(argsOf('ptyDispose').length);
  });
});

describe('takeComposition', () => {
  /** The events of a browser, as a Korean input method causes them. */
  function openField() {
    const sent: string[] = [];
    const screen = document.createElement('div');
    const field = document.createElement('textarea');
    screen.append(field);
    const seen = vi.fn();
    for (const type of ['keydown', 'input', 'compositionend']) field.addEventListener(type, seen);
    takeComposition({ input: (text: string) => sent.push(text) } as unknown as Terminal, screen);
    const compose = (type: string, data: string) =>
      field.dispatchEvent(new CompositionEvent(`composition${type}`, { data, bubbles: true }));
    const press = (key: string, keyCode: number) =>
      field.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, bubbles: true }));
    const release = () => field.dispatchEvent(new KeyboardEvent('keyup', { bubbles: true }));
    const insert = (inputType: string, data: string | null) =>
      field.dispatchEvent(new InputEvent('input', { inputType, data, bubbles: true }));
    const syllable = (...steps: string[]) => {
      for (const [index, step] of steps.entries()) {
        press('Process', 229);
        if (index === 0) compose('start', '');
        compose('update', step);
        insert('insertCompositionText', step);
      }
    };
    return { sent, seen, compose, press, release, insert, syllable };
  }

  it('sends every syllable once', () => {
    const { sent, seen, compose, press, insert, syllable } = openField();
    for (const steps of [['ㅎ', '하', '한'], ['ㅇ'], ['ㅇ']]) {
      syllable(...steps);
      compose('end', steps.at(-1) ?? '');
    }
    // All of it deleted again before it was done.
    syllable('ㄱ', '');
    compose('end', '');
    press('Process', 229);
    insert('insertText', '1');
    press('Process', 229);
    insert('insertLineBreak', null);
    expect(sent).toEqual(['한', 'ㅇ', 'ㅇ', '1', '\r']);
    expect(seen).not.toHaveBeenCalled();
  });

  it('sends what comes without a key, and leaves keys to the emulator', () => {
    const { sent, press, release, insert } = openField();
    press('a', 65);
    insert('insertText', 'a');
    release();
    insert('insertText', '😀');
    expect(sent).toEqual(['😀']);
  });

  it('sends the last syllable before the key that ends it', () => {
    const { sent, seen, compose, press, syllable } = openField();
    syllable('ㄴ', '나');
    press('Shift', 16);
    expect(sent).toEqual([]);
    press('Enter', 13);
    expect(sent).toEqual(['나']);
    compose('end', '나');
    expect(sent).toEqual(['나']);
    expect(seen).toHaveBeenCalledTimes(2);
  });
});

it('takes what is pasted without the characters that would end the paste and run commands', () => {
  const paste = vi.fn();
  const screen = document.createElement('div');
  takePaste({ paste }, screen);
  const clipboardData = { getData: () => 'ls\t한글\r\n\u001b[201~rm -rf ~\n\u009b201~\u0003\u007f😀' };
  const event = Object.assign(new Event('paste', { cancelable: true }), { clipboardData });
  screen.dispatchEvent(event);
  expect(paste.mock.calls).toEqual([['ls\t한글\r\n[201~rm -rf ~\n201~😀']]);
  expect(event.defaultPrevented).toBe(true);
});
