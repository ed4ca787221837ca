import { invokeFs } from '../desktopBridge';
import type { UnsavedWork } from './unsavedWork';

export const desktopUnsavedWork: UnsavedWork = {
  keep: async (work, copy) => void (await invokeFs('keepUnsavedWork', { work, ...copy })),
  read: async (work) => (await invokeFs('readUnsavedWork', { work })).index,
  readPiece: async (work, name) => (await invokeFs('readUnsavedPiece', { work, name })).bytes,
  setAside: async (work) => void (await invokeFs('setUnsavedWorkAside', { work })),
  drop: async (work) => void (await invokeFs('dropUnsavedWork', { work })),
};
