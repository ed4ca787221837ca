import './markdown.css';
import { Check, Copy } from 'lucide-react';
import { lazy, Suspense } from 'react';
import { normalizeLanguage, translateSourceText } from '../../text';
import { BaseButton } from '../../ui';
import { useCopy } from './useCopy';

const HighlightedCode = lazy(async () => {
  try {
    return { default: (await import('../../ui/HighlightedCode')).HighlightedCode };
  } catch (error) {
    console.warn('Code is shown without colours.', error);
    return { default: ({ content }: { content: string }) => content };
  }
});

interface CodeBlockProps {
  content: string;
  /** Of the code. */
  language?: string;
  /** Of the interface. */
  displayLanguage?: string;
}

/** Code with its colours, and a button that copies it. */
export function CodeBlock({ content, language = 'javascript', displayLanguage = 'en' }: CodeBlockProps) {
  const { isCopied, copy } = useCopy(() => navigator.clipboard.writeText(content));
  const text = (source: string) => translateSourceText(source, normalizeLanguage(displayLanguage) ?? 'en');
  const Icon = isCopied ? Check : Copy;
  return (
    <div className="quorvel-code-block">
      <div className="quorvel-code-block__head">
        <span>{language.toUpperCase()}</span>
        <BaseButton variant="ghost" size="sm" className="-mr-2" aria-label={text('복사')} onClick={copy}>
          <Icon aria-hidden />
          {text(isCopied ? '복사됨' : '복사')}
        </BaseButton>
        <span role="status" className="sr-only">
          {isCopied && text('복사됨')}
        </span>
      </div>
      <pre>
        <code className="hljs">
          <Suspense fallback={content}>
            <HighlightedCode content={content} language={language} />
          </Suspense>
        </code>
      </pre>
    </div>
  );
}
