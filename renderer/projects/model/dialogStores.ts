import { createAccountStore } from '../../core/createAccountStore';
import type { Project } from './project';

/** What opens the project dialogs from anywhere. The dialogs themselves stand in the page once. */

interface NewProjectDialogState {
  isOpen: boolean;
  open(): void;
  close(): void;
}

export const NewProjectDialogStore = createAccountStore<NewProjectDialogState>((set) => ({
  isOpen: false,
  open: () => set({ isOpen: true }),
  close: () => set({ isOpen: false }),
}));

interface ProjectDangerDialogState {
  mode: 'unlink' | 'delete' | null;
  project: Project | null;
  open(mode: 'unlink' | 'delete', project: Project): void;
  close(): void;
}

export const ProjectDangerDialogStore = createAccountStore<ProjectDangerDialogState>((set) => ({
  mode: null,
  project: null,
  open: (mode, project) => set({ mode, project }),
  close: () => set({ mode: null, project: null }),
}));

interface PluginStartState {
  /** The plugin that the user wants to start. */
  pluginType: string | null;
  /** Whether the user is choosing a project for it. */
  isOpen: boolean;
  /** Whether the user is creating one instead. */
  pendingProjectCreation: boolean;
  open(pluginType: string): void;
  close(): void;
  requestProjectCreation(): void;
  /** The plugin to start in the project that was just created. */
  consumePendingProjectCreation(): string | null;
  cancelPendingProjectCreation(): void;
}

const NO_START = { pluginType: null, isOpen: false, pendingProjectCreation: false };

export const PluginStartStore = createAccountStore<PluginStartState>((set, get) => ({
  ...NO_START,
  open: (pluginType) => set({ pluginType, isOpen: true, pendingProjectCreation: false }),
  close: () => set(NO_START),
  requestProjectCreation: () =>
    set(({ pluginType }) => ({ isOpen: false, pendingProjectCreation: pluginType !== null })),
  consumePendingProjectCreation: () => {
    const { pluginType, pendingProjectCreation } = get();
    set(NO_START);
    return pendingProjectCreation ? pluginType : null;
  },
  cancelPendingProjectCreation: () => set(NO_START),
}));
