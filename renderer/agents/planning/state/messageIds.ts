let ids = 0;

/** For what is said in this run of the application. */
export function newMessageId(): string {
  ids += 1;
  return `cm_${crypto.randomUUID()}_${ids}`;
}
