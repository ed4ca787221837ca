import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import type { AgentOutcome } from '../../agents/codeAgent/unifiedAgent';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import { engineProfileOf } from '../model/engineProfile';
import type { SourceBundle } from '../model/sourceBundle';
import { useCodeAgentChat } from './useCodeAgentChat';

const model = { id: 'm', label: 'M', efforts: ['medium'], defaultEffort: 'medium' };
const context = { projectId: 'p', pluginType: 'code.godot', pluginName: 'Godot' };

/** A chat whose first message waits for the code folder to be read. */
async function openPreparingChat() {
  const reading = gate();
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
  const services = {
    unifiedCodeAgent: agent,
    codeAgent: { createSession: () => ({ id: 's1', title: 'New chat', createdAt: '', messages: [] }) },
    chatSessions: { load: async () => null, save: async () => true },
  } as unknown as AppServices;
  const buildCodeGraph = vi.fn(async () => {
    await reading.passed;
    return emptyCodeGraph(false);
  });
  const bundle = { prepareRoot: async () => {}, buildCodeGraph } as unknown as SourceBundle;
  const engine = engineProfileOf('code.godot');
  const { result, unmount } = renderHook(() => useCodeAgentChat(engine, () => {}, context, bundle), {
    wrapper: ({ children }: { children: ReactNode }) => (
      <ServicesProvider services={services}>{children}</ServicesProvider>
    ),
  });
  await waitFor(() => expect(result.current.historyLoading).toBe(false));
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
