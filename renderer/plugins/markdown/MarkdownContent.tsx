import { type ComponentType, lazy, Suspense } from 'react';
import type { MarkdownProps } from './RenderedMarkdown';

/** Until the renderer is there, and where it can't be had, the text can be read as it was written. */
function PlainText({ content }: MarkdownProps) {
  return <p className="whitespace-pre-wrap">{content}</p>;
}

const RenderedMarkdown = lazy(async (): Promise<{ default: ComponentType<MarkdownProps> }> => {
  try {
    return { default: (await import('./RenderedMarkdown')).RenderedMarkdown };
  } catch (error) {
    console.warn('Markdown is shown as plain text.', error);
    return { default: PlainText };
  }
});

/** A text of an agent or a document. The renderer is loaded with the first one. */
export function MarkdownContent(props: MarkdownProps) {
  return (
    <Suspense fallback={<PlainText {...props} />}>
      <RenderedMarkdown {...props} />
    </Suspense>
  );
}
