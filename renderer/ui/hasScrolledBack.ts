/**
 * Whether people have gone back in a text that grows, from where its scroller stood `before`: however slowly they do, they
 * want to read there. At the very end it is the browser that scrolls, because the text or the window has another size.
 */
export const hasScrolledBack = ({ scrollTop, scrollHeight, clientHeight }: Element, before: number): boolean =>
  scrollTop < before && scrollHeight - clientHeight - scrollTop > 1;
