import { useCallback, useEffect, useMemo, useReducer, useRef } from 'react';
import { isFileDirty, type OpenFile } from '../model/openFile';

interface Tabs {
  files: readonly OpenFile[];
  activeId: string | null;
}

/** The editor shows what is typed; the workbench around it follows when the typing rests. */
const REST_MS = 200;

/** The tabs of the editor. `latest` answers at any moment, also between two renders. */
export function useOpenFiles() {
  const latest = useRef<Tabs>({ files: [], activeId: null });
  /** Texts that are newer in the editor: reading a long one at each key would be felt. */
  const typed = useRef(new Map<string, () => string>());
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const drawing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const listeners = useRef(new Set<() => void>());
  useEffect(() => () => clearTimeout(drawing.current), []);

  const readTyped = useCallback(() => {
    if (typed.current.size > 0) {
      const files = latest.current.files.map((file) => {
        const readText = typed.current.get(file.id);
        return readText ? { ...file, content: readText() } : file;
      });
      typed.current.clear();
      latest.current = { ...latest.current, files };
    }
    return latest.current;
  }, []);
  const change = useCallback(
    (next: (now: Tabs) => Tabs) => {
      latest.current = next(readTyped());
      clearTimeout(drawing.current);
      draw();
      for (const listener of [...listeners.current]) listener();
    },
    [readTyped],
  );

  const actions = useMemo(
    () => ({
      latest: () => readTyped().files,
      find: (id: string) => readTyped().files.find((file) => file.id === id),
      latestActiveId: () => latest.current.activeId,
      subscribe: (listener: () => void) => {
        listeners.current.add(listener);
        return () => void listeners.current.delete(listener);
      },
      change,
      activate: (activeId: string | null) => change((now) => ({ ...now, activeId })),
      /** Somebody may have opened it meanwhile: then that tab stays. */
      add: (file: OpenFile) =>
        change((now) => (now.files.some(({ id }) => id === file.id) ? now : { ...now, files: [...now.files, file] })),
      update: (id: string, part: Partial<OpenFile>) =>
        change((now) => ({ ...now, files: now.files.map((file) => (file.id === id ? { ...file, ...part } : file)) })),
      /**
       * For each key: it draws at once only when that makes the file a changed one. Answers which tab has the text: the
       * editor may not know yet that it was renamed. null for none.
       */
      type: (editedId: string, readText: () => string): string | null => {
        const { files } = latest.current;
        const before = files.find(({ id }) => id === editedId) ?? files.find(({ formerId }) => formerId === editedId);
        if (!before) return null;
        typed.current.set(before.id, readText);
        clearTimeout(drawing.current);
        if (isFileDirty(before)) drawing.current = setTimeout(change, REST_MS, (now: Tabs) => now);
        else change((now) => now);
        return before.id;
      },
      remove: (ids: ReadonlySet<string>) =>
        change(({ files, activeId }) => {
          const rest = files.filter(({ id }) => !ids.has(id));
          return { files: rest, activeId: activeId && ids.has(activeId) ? (rest.at(-1)?.id ?? null) : activeId };
        }),
      reorder: (ids: readonly string[]) =>
        change((now) => ({
          ...now,
          files: [...now.files].sort((a, b) => ids.indexOf(a.id) - ids.indexOf(b.id)),
        })),
    }),
    [change, readTyped],
  );
  return { ...latest.current, ...actions };
}

export type OpenFiles = ReturnType<typeof useOpenFiles>;
