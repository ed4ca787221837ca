// What people have begun and not ended: a drag, and pixels that were lifted and float until they are put down.

let endOfDrag: (() => void) | null = null;
let putDown: (() => void) | null = null;

/** `finish` ends the drag as releasing the pointer would. Returns a function that unregisters it. */
export function beginDrag(finish: () => void): () => void {
  endDrag();
  endOfDrag = finish;
  return () => {
    if (endOfDrag === finish) endOfDrag = null;
  };
}

/** A drag belongs to the frame that it began on: it ends, as if let go, before anything takes that frame away. */
export function endDrag(): void {
  const finish = endOfDrag;
  endOfDrag = null;
  finish?.();
}

/** null once no pixels float any more. */
export function floatUntil(landing: (() => void) | null): void {
  putDown = landing;
}

/**
 * Comes before everything else that changes frames or their pixels, shows another frame, takes a step back or writes a file:
 * pixels that float belong to the frame as it was when they were lifted.
 */
export function settle(): void {
  endDrag();
  putDown?.();
}
