/** A text as it was written: until the renderer is there, where it can't be had, and where the text is too much for it. */
export function PlainText({ content }: { content: string }) {
  return <p className="whitespace-pre-wrap">{content}</p>;
}
