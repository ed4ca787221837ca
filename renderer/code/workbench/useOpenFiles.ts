import { useCallback, useMemo, useRef, useState } from 'react';
import type { OpenFile } from '../model/openFile';

interface Tabs {
  files: readonly OpenFile[];
  activeId: string | null;
}

/** The tabs of the editor. `latest` answers at any moment, also between two renders. */
export function useOpenFiles() {
  const [tabs, setTabs] = useState<Tabs>({ files: [], activeId: null });
  const latest = useRef(tabs);
  const change = useCallback((next: (now: Tabs) => Tabs) => {
    latest.current = next(latest.current);
    setTabs(latest.current);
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
  return { ...tabs, ...actions };
}

export type OpenFiles = ReturnType<typeof useOpenFiles>;
