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
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const drawing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(drawing.current), []);
  const change = useCallback((next: (now: Tabs) => Tabs) => {
    latest.current = next(latest.current);
    clearTimeout(drawing.current);
    draw();
  }, []);

  const actions = useMemo(
    () => ({
      latest: () => latest.current.files,
      find: (id: string) => latest.current.files.find((file) => file.id === id),
      latestActiveId: () => latest.current.activeId,
      change,
      activate: (activeId: string | null) => change((now) => ({ ...now, activeId })),
      /** Somebody may have opened it meanwhile: then that tab stays. */
      add: (file: OpenFile) =>
        change((now) => (now.files.some(({ id }) => id === file.id) ? now : { ...now, files: [...now.files, file] })),
      update: (id: string, part: Partial<OpenFile>) =>
        change((now) => ({ ...now, files: now.files.map((file) => (file.id === id ? { ...file, ...part } : file)) })),
      /** For each key: it draws at once only when that makes the file a changed one, or an unchanged one again. */
      type: (id: string, content: string) => {
        const { files, activeId } = latest.current;
        const before = files.find((file) => file.id === id);
        if (!before) return;
        const after = { ...before, content };
        latest.current = { activeId, files: files.map((file) => (file === before ? after : file)) };
        clearTimeout(drawing.current);
        if (isFileDirty(before) !== isFileDirty(after)) draw();
        else drawing.current = setTimeout(draw, REST_MS);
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
    [change],
  );
  return { ...latest.current, ...actions };
}

export type OpenFiles = ReturnType<typeof useOpenFiles>;
