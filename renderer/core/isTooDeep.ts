/** Real content nests no deeper, and at some point recursive code overflows the stack. */
export const MOST_LEVELS = 100;

/** Whether a tree nests deeper than can be rendered. Searched level by level: recursion could overflow the stack. */
export function isTooDeep<Node>(root: Node, childrenOf: (node: Node) => readonly Node[]): boolean {
  let level: readonly Node[] = [root];
  for (let depth = 0; level.length > 0; depth += 1) {
    if (depth > MOST_LEVELS) return true;
    level = level.flatMap(childrenOf);
  }
  return false;
}
