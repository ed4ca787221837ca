/** The open dialogs of each document, in the order in which they opened. Only the last one reacts to the user. */
const stacks = new WeakMap<Document, HTMLElement[]>();

export function pushModal(container: HTMLElement): void {
  const stack = stacks.get(container.ownerDocument);
  if (stack) stack.push(container);
  else stacks.set(container.ownerDocument, [container]);
}

export function removeModal(container: HTMLElement): void {
  const stack = stacks.get(container.ownerDocument);
  const index = stack?.indexOf(container) ?? -1;
  if (index >= 0) stack?.splice(index, 1);
}

export function isTopModal(container: HTMLElement | null): boolean {
  return container !== null && stacks.get(container.ownerDocument)?.at(-1) === container;
}

export function hasOpenModal(page: Document): boolean {
  return (stacks.get(page)?.length ?? 0) > 0;
}
