// Texts that wait on screens of the frame until somebody saves or sends them. Going to another screen leaves them where they
// are, so no navigation asks about them; closing the window loses them.

const sources: (() => boolean)[] = [];

export function keepWindowOpenWhile(isUnsaved: () => boolean): void {
  sources.push(isUnsaved);
}

export const hasUnsavedDrafts = (): boolean => sources.some((isUnsaved) => isUnsaved());
