/*
 * Holds one workbench state for each pair of project and plugin type; a save replaces the earlier
 * state, and an unknown pair loads as null.
 */
import type { CodeWorkspaceScope, CodeWorkspaceStates } from '../code/model/codeServices';
import type { CodeWorkspaceState } from '../code/model/codeWorkspaceState';

/**
 * Project p1 with plugin x becomes p1:x. Both load and save must build their key here.
 */
const keyOf = ({ projectId, pluginType }: CodeWorkspaceScope) => `${projectId}:${pluginType}`;

/** Keeps how people left each workbench as long as the page lives. */
export class MemoryCodeWorkspaceState implements CodeWorkspaceStates {
  private readonly states = new Map<string, CodeWorkspaceState>();

  async load(scope: CodeWorkspaceScope): Promise<CodeWorkspaceState | null> {
    return this.states.get(keyOf(scope)) ?? null;
  }

  async save(scope: CodeWorkspaceScope, state: CodeWorkspaceState): Promise<boolean> {
    this.states.set(keyOf(scope), state);
    return true;
  }
}
