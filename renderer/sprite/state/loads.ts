let newest = 0;

interface Load {
  /** Whether nothing newer was opened, begun or closed meanwhile: only then the result may be shown. */
  isCurrent(): boolean;
}

/** Opening a file takes a while; only the load that began last may show its animation. */
export function beginLoad(): Load {
  newest += 1;
  const own = newest;
  return { isCurrent: () => own === newest };
}

/** Makes all running loads stale: the editor shows something else, or is gone. */
export function abandonLoads(): void {
  newest += 1;
}
