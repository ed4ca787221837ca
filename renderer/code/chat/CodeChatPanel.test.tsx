import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AgentOutcome, UnifiedAgent } from '../../agents/codeAgent/unifiedAgent';
import { MockCodeAgent } from '../../agents/offline/mockCodeAgent';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { setCurrentLanguage } from '../../text';
import { MemoryChatSessionStore } from '../../withoutHost/memoryChatSessionStore';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import type { SourceBundle } from '../model/sourceBundle';
import { CodeChatPanel } from './CodeChatPanel';
import { useCodeAgentChat } from './useCodeAgentChat';

let projects = 0;
let chatSessions: MemoryChatSessionStore;
let enterEditor: ReturnType<typeof vi.fn<UnifiedAgent['enterEditor']>>;
let runTurn: ReturnType<typeof vi.fn<UnifiedAgent['runTurn']>>;
let refreshModelOptions: ReturnType<typeof vi.fn<UnifiedAgent['refreshModelOptions']>>;

beforeEach(() => {
  chatSessions = new MemoryChatSessionStore();
  enterEditor = vi.fn(async (_, { onKnown }) => onKnown({ turns: [], isDamaged: false }));
  runTurn = vi.fn();
  refreshModelOptions = vi.fn(async () => []);
  return () => setCurrentLanguage('en');
});

function Chat({ projectId }: { projectId: string }) {
  const files = {
    prepareRoot: async () => {},
    takeBackPatch: async () => {},
    buildCodeGraph: async () => emptyCodeGraph(false),
    resolveCodeQueries: async () => [],
  } as unknown as SourceBundle;
  const chat = useCodeAgentChat({ projectId, pluginType: 'code.godot' }, { files, writeFile: () => {} });
  const actions = { onOpenFile: () => {}, onReviewPatch: () => {}, onPatchChangeDecision: () => {} };
  return (
    <CodeChatPanel
      {...{ chat, scope: projectId, referenceCandidates: [], resolveCodeReference: async () => null, ...actions }}
    />
  );
}

const newProject = () => {
  projects += 1;
  return `p${projects}`;
};

/** Returns the cleanup. */
function openChat(projectId = newProject()): () => void {
  const agent = { enterEditor, runTurn, leaveEditor: async () => {}, cancel: () => {}, getModelOptions: () => [] };
  const unifiedCodeAgent = { ...agent, refreshModelOptions } as unknown as UnifiedAgent;
  const { unmount } = render(
    <ServicesProvider
      services={{ chatSessions, codeAgent: new MockCodeAgent(), unifiedCodeAgent } as unknown as AppServices}
    >
      <Chat projectId={projectId} />
    </ServicesProvider>,
  );
  return unmount;
}
const composer = () => screen.findByRole<HTMLTextAreaElement>('textbox');
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));

/** Says something, or presses a button that does, and ends the turn. */
async function turn(say: () => Promise<void>, outcome: AgentOutcome): Promise<void> {
  const before = runTurn.mock.calls.length;
  await say();
  await vi.waitFor(() => expect(runTurn).toHaveBeenCalledTimes(before + 1));
  await act(async () => void (await runTurn.mock.lastCall?.[1].onOutcome(outcome)));
}
const type = (text: string) => async () => userEvent.type(await composer(), `${text}{Enter}`);
const sent = () => runTurn.mock.calls.map(([{ input }]) => input.displayText);

it('takes no question before it is known which turns are under way: another one would end them', async () => {
  const known = gate();
  enterEditor.mockImplementation(async (_, { onKnown }) => {
    await known.passed;
    onKnown({ turns: [], isDamaged: false });
  });
  openChat();
  await vi.waitFor(() => expect(enterEditor).toHaveBeenCalled());
  expect(screen.queryByRole('textbox')).toBeNull();
  known.open();
  await composer();
});

it('goes on with what was stopped, and tries that again when it fails', async () => {
  openChat();
  await turn(type('Jump?'), { status: 'cancelled', text: 'Cancelled.' });
  await turn(() => press('Continue'), { status: 'error', text: 'No model.' });
  await turn(() => press('Retry'), { status: 'unconfirmed' });
  const goOn = 'Continue from the interrupted response.';
  expect(sent()).toEqual(['Jump?', goOn, goOn]);
  // A retry could be a duplicate: the first message may be answered yet, and cost twice.
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull();
  await press('Edit and resend');
  expect((await composer()).value).toBe(goOn);
});

it('leads the keyboard to the messages when a turn is stopped', async () => {
  openChat();
  await type('Jump?')();
  await press('Stop');
  expect(document.activeElement).toBe(screen.getAllByText('Jump?').at(-1)?.closest('[tabindex]'));
});

it('asks before an earlier question takes the place of what is being written', async () => {
  openChat();
  await turn(type('Jump?'), { status: 'error', text: 'No model.' });
  await userEvent.type(await composer(), 'Half');
  await press('Edit and resend');
  await press('Cancel');
  expect((await composer()).value).toBe('Half');
  await press('Edit and resend');
  await press('Replace');
  expect((await composer()).value).toBe('Jump?');
  await press('Edit and resend');
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('brings a question back into its own conversation alone', async () => {
  openChat();
  await turn(type('Like this'), { status: 'error', text: 'No model.' });
  await press('Edit and resend');
  expect((await composer()).value).toBe('Like this');
  await press('Like this');
  await press('New Session');
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'New chat' }));
  expect((await composer()).value).toBe('');
});

it('calls a chat without a title by its name in the user’s language, and leaves it without one', async () => {
  setCurrentLanguage('ko');
  openChat();
  await composer();
  await press('새 채팅');
  await press('이름 변경 새 채팅');
  await userEvent.tab();
  await turn(type('Jump?'), { status: 'error', text: 'No model.' });
  await screen.findByRole('button', { name: 'Jump?' });
});

it('has the models soon after the service is back', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  try {
    const model = { id: 'forge', label: 'Forge', efforts: ['medium'], defaultEffort: 'medium' };
    refreshModelOptions.mockRejectedValueOnce(new Error('Down.')).mockResolvedValue([model]);
    openChat();
    await screen.findByText('No models available');
    await act(() => vi.advanceTimersByTimeAsync(10_000));
    await screen.findByText('Forge');
  } finally {
    vi.useRealTimers();
  }
});
