let end: (() => void) | null = null;

/** The stage names what letting go would do; the answer forgets it again. */
export function beginDrag(finish: () => void): () => void {
  endDrag();
  end = finish;
  return () => {
    if (end === finish) end = null;
  };
}

/** A drag belongs to the frame that it began on: it ends, as if let go, before anything takes that frame away. */
export function endDrag(): void {
  const finish = end;
  end = null;
  finish?.();
}
