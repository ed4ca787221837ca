/** Answers operations whose manager this build lacks with a clear failure. */
export const unavailable = <Name extends string>(what: string, ...ops: Name[]): Record<Name, () => never> => {
  const refuse = (): never => {
    throw new Error(`${what} is not available.`);
  };
  return Object.fromEntries(ops.map((op) => [op, refuse])) as Record<Name, () => never>;
};
