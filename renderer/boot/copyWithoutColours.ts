/** Other programs get a text's form without our colours, which would be near-white letters on their white paper. */
export function copyWithoutColours(event: ClipboardEvent): void {
  const { clipboardData, target, defaultPrevented } = event;
  const selection = getSelection();
  const isInField = target instanceof Element && target.closest('input, textarea, [contenteditable]');
  if (defaultPrevented || isInField || !clipboardData || !selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: common } = range;
  let around = common instanceof Element ? common : common.parentElement;
  const copy = document.createElement('div');
  copy.append(range.cloneContents());
  const shown = Array.from(around?.querySelectorAll('*') ?? []).filter((element) => range.intersectsNode(element));
  for (const [index, element] of copy.querySelectorAll('*').entries()) unstyle(element, shown[index]);
  // What lies inside one table, list or code block stays one.
  for (; around && !(around instanceof HTMLDivElement); around = around.parentElement) {
    const outer = around.cloneNode() as Element;
    outer.append(...copy.childNodes);
    unstyle(outer, around);
    copy.append(outer);
  }
  for (const element of copy.querySelectorAll('button, svg')) element.remove();
  clipboardData.setData('text/html', copy.innerHTML);
  clipboardData.setData('text/plain', String(selection));
  event.preventDefault();
}

/** Lines that only the style of the page keeps apart get an element that does. */
function unstyle(copy: Element, shown: Element | undefined): void {
  copy.removeAttribute('class');
  copy.removeAttribute('style');
  if (!shown || shown.closest('pre') || !getComputedStyle(shown).whiteSpace.startsWith('pre')) return;
  for (const text of [...copy.childNodes].filter((node) => node instanceof Text)) {
    const [first = '', ...lines] = text.data.split('\n');
    text.replaceWith(first, ...lines.flatMap((line) => [document.createElement('br'), line]));
  }
}
