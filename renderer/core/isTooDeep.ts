/** Nobody means more levels than these, and what walks through them by calling itself overflows the stack at some point. */
export const MOST_LEVELS = 100;

/** Whether more stands in each other than can be drawn. Found out level by level, without any recursion. */
export function isTooDeep<Node>(root: Node, childrenOf: (node: Node) => readonly Node[]): boolean {
  let level: readonly Node[] = [root];
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > MOST_LEVELS) return true;
    level = level.flatMap(childrenOf);
  }
  return false;
}
