import { type ComponentType, lazy, Suspense } from 'react';
import { PlainText } from './PlainText';
import type { MarkdownProps } from './RenderedMarkdown';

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
    <Suspense fallback={<PlainText content={props.content} />}>
      <RenderedMarkdown {...props} />
    </Suspense>
  );
}
