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
  return container !== null && topModal(container.ownerDocument) === container;
}

export function topModal(page: Document): HTMLElement | undefined {
  return stacks.get(page)?.at(-1);
}

export function hasOpenModal(page: Document): boolean {
  return topModal(page) !== undefined;
}
