import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { describe, expect, it, vi } from 'vitest';
import type { AgentOutcome } from '../../agents/codeAgent/unifiedAgent';
import type { ChatEdit, PatchApprovalMessage } from '../../agents/sessions/chatMessage';
import { MemoryChatSessionStore } from '../../agents/sessions/memoryChatSessionStore';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import { engineProfileOf } from '../model/engineProfile';
import type { SourceBundle } from '../model/sourceBundle';
import { useCodeAgentChat } from './useCodeAgentChat';

const model = { id: 'm', label: 'M', efforts: ['medium'], defaultEffort: 'medium' };
const context = { projectId: 'p', pluginType: 'code.godot', pluginName: 'Godot' };

function services(chatSessions: object) {
  const agent = {
    getModelOptions: () => [model],
    refreshModelOptions: async () => [model],
    enterEditor: async () => {},
    leaveEditor: async () => {},
    attachSession: vi.fn(() => null),
    detachSession: vi.fn(),
    cancel: vi.fn(),
    runTurn: vi.fn(() => new Promise<AgentOutcome>(() => {})),
  };
  const all = {
    unifiedCodeAgent: agent,
    codeAgent: { createSession: () => ({ id: 's1', title: 'New chat', createdAt: '', messages: [] }) },
    chatSessions,
  } as unknown as AppServices;
  return { agent, all };
}

async function openChat(all: AppServices, bundle: Partial<SourceBundle>) {
  const engine = engineProfileOf('code.godot');
  const { result, unmount } = renderHook(
    () => useCodeAgentChat(engine, () => {}, context, bundle as unknown as SourceBundle),
    {
      wrapper: ({ children }: { children: ReactNode }) => (
        <ServicesProvider services={all}>{children}</ServicesProvider>
      ),
    },
  );
  await waitFor(() => expect(result.current.historyLoading).toBe(false));
  return { result, unmount };
}

/** A chat whose first message waits for the code folder to be read. */
async function openPreparingChat() {
  const reading = gate();
  const { agent, all } = services({ load: async () => null, save: async () => true });
  const buildCodeGraph = vi.fn(async () => {
    await reading.passed;
    return emptyCodeGraph(false);
  });
  const { result, unmount } = await openChat(all, { prepareRoot: async () => {}, buildCodeGraph });
  act(() => result.current.sendPrompt('Add a jump'));
  await waitFor(() => expect(buildCodeGraph).toHaveBeenCalled());
  return { agent, result, unmount, reading };
}

it('asks nothing of the service for a turn that is stopped while it is being prepared', async () => {
  const { agent, result, reading } = await openPreparingChat();
  act(() => result.current.cancelTurn());
  reading.open();
  await waitFor(() => expect(result.current.busy).toBe(false));
  expect(result.current.messages.at(-1)).toMatchObject({ text: 'Cancelled.', turnState: 'failed' });
  expect(agent.runTurn).not.toHaveBeenCalled();
});

it('stops the turn of a chat that is deleted', async () => {
  const { agent, result, reading } = await openPreparingChat();
  act(() => result.current.deleteSession('s1'));
  reading.open();
  await waitFor(() => expect(agent.cancel).toHaveBeenCalledWith('s1'));
  expect(agent.runTurn).not.toHaveBeenCalled();
});

it('leaves the answer with the agent when the workbench is gone before the turn begins', async () => {
  const { agent, unmount, reading } = await openPreparingChat();
  unmount();
  agent.attachSession.mockClear();
  agent.detachSession.mockClear();
  reading.open();
  await waitFor(() => expect(agent.detachSession).toHaveBeenCalledWith('s1'));
  expect(agent.runTurn).toHaveBeenCalledOnce();
  expect(agent.attachSession).not.toHaveBeenCalled();
});

describe('a patch', () => {
  const change = { path: 'a.gd', operation: 'update' as const, reason: '', unifiedDiff: 'diff' };
  const approval: PatchApprovalMessage = {
    ...{ id: 'm1', role: 'assistant', kind: 'patchApproval', text: '', patchSequence: 1, changes: [change] },
    patch: { baseGraphVersion: 0, changes: [change], validation: [] },
  };
  const edits: ChatEdit[] = [{ fileId: '/game/a.gd', path: 'a.gd', action: 'edited' }];

  async function openProposal(proposal = approval) {
    const store = new MemoryChatSessionStore();
    const session = { id: 's1', title: 'Chat', createdAt: '', messages: [proposal] };
    await store.save(context, { activeSessionId: 's1', sessions: [session] });
    const { all } = services(store);
    const writing = gate();
    const applyPatch = async () => {
      await writing.passed;
      return edits;
    };
    const reloadTree = vi.fn(async () => {});
    const open = () => openChat(all, { applyPatch, reloadTree });
    return { ...(await open()), open, store, writing, reloadTree };
  }

  it.each(['on the disk', 'in the next workbench'])('that ends after people have left is told %s', async (where) => {
    const { result, unmount, open, store, writing, reloadTree } = await openProposal();
    act(() => void result.current.decidePatchChange('m1', 0, true));
    unmount();
    const next = where === 'on the disk' ? null : await open();
    expect(next?.result.current.messages[0]).toEqual(
      next ? { ...approval, changes: [{ ...change, decision: 'approved' }] } : undefined,
    );
    reloadTree.mockClear();
    writing.open();
    const told = expect.objectContaining({ kind: 'edits', edits });
    if (next) {
      await waitFor(() => expect(next.result.current.messages[1]).toEqual(told));
      expect(reloadTree).toHaveBeenCalled();
    } else {
      await waitFor(async () => expect((await store.load(context))?.sessions[0]?.messages[1]).toEqual(told));
    }
  });

  it('that was cut off by the end of the application doesn’t count as made', async () => {
    const { result } = await openProposal({ ...approval, changes: [{ ...change, decision: 'approved' }] });
    expect(result.current.messages[0]).toMatchObject({
      changes: [{ decision: 'conflict', reason: expect.stringContaining('ended before') }],
    });
  });
});
