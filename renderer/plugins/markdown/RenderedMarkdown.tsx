import './markdown.css';
import { isValidElement, memo, type ReactNode, useMemo } from 'react';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';
import { withoutParticles } from '../../core/withoutParticles';
import { hasNoSpaces } from '../../ui';
import { CodeBlock } from './CodeBlock';
import { isBeyondMarkdown } from './isBeyondMarkdown';
import { PlainText } from './PlainText';

interface MarkdownImage {
  src: string;
  alt: string;
  className: string;
  width: number;
  height: number;
}

export interface MarkdownProps {
  content: string;
  /** Of the interface. */
  language?: string;
  /** Gets the address of a link that was pressed, in place of the page's own navigation. */
  onOpenLink?: (address: string) => void;
  renderImage?: (image: MarkdownImage) => ReactNode;
}

const IMAGE_SIZE = { width: 800, height: 600 };
/** "3~5 minutes, 2~3 nights" are ranges, with nothing struck out. */
const REMARK_PLUGINS: Options['remarkPlugins'] = [[remarkGfm, { singleTilde: false }], remarkCjkFriendly];

/** In the cell of a table nothing else begins a new line. */
const REHYPE_OPTIONS: Options['remarkRehypeOptions'] = {
  handlers: {
    html: (_, { value }: { value: string }) =>
      /^<br ?\/?>$/i.test(value)
        ? { type: 'element', tagName: 'br', properties: {}, children: [] }
        : { type: 'text', value },
  },
};

/** An address in a text takes the Korean particles behind it along, which aren't a part of it. */
function particlesOf(href = '', label: ReactNode): string {
  const particles = typeof label === 'string' ? label.slice(withoutParticles(label).length) : '';
  return href.endsWith(encodeURI(particles)) ? particles : '';
}

function markdownComponents({ language, onOpenLink, renderImage }: Omit<MarkdownProps, 'content'>): Components {
  return {
    a: ({ href, title, children }) => {
      const particles = particlesOf(href, children);
      const address = href?.slice(0, href.length - encodeURI(particles).length);
      return (
        <>
          <a
            href={address}
            title={title}
            onClick={
              onOpenLink &&
              ((event) => {
                event.preventDefault();
                if (address) onOpenLink(address);
              })
            }
          >
            {particles ? String(children).slice(0, -particles.length) : children}
          </a>
          {particles}
        </>
      );
    },
    img: ({ src, alt = '' }) => {
      if (typeof src !== 'string' || src === '') return null;
      const image = { src, alt, className: 'quorvel-markdown-image__picture', ...IMAGE_SIZE };
      return (
        <span className="quorvel-markdown-image">
          {renderImage ? renderImage(image) : <img {...image} alt={alt} loading="lazy" />}
        </span>
      );
    },
    pre: ({ children }) => {
      if (!isValidElement<{ className?: string; children?: ReactNode }>(children)) return <pre>{children}</pre>;
      const { className = '', children: code = '' } = children.props;
      const [, grammar = 'text'] = /language-([\w-]+)/.exec(className) ?? [];
      return <CodeBlock content={String(code).replace(/\n$/, '')} language={grammar} displayLanguage={language} />;
    },
    table: ({ children }) => (
      <div className="quorvel-markdown-table">
        <table>{children}</table>
      </div>
    ),
  };
}

/** `Markdown` is a function of its properties: what it throws is caught here, before anything on the screen is lost. */
function FormedText({ content, components }: { content: string; components: Components }) {
  try {
    const options = { remarkPlugins: REMARK_PLUGINS, remarkRehypeOptions: REHYPE_OPTIONS, components };
    if (!isBeyondMarkdown(content)) return Markdown({ children: content, ...options });
  } catch (error) {
    console.warn('A text is shown as it was written.', error);
  }
  return <PlainText content={content} />;
}

/** HTML inside the text is only text, but for line breaks. */
export const RenderedMarkdown = memo(({ content, language = 'en', onOpenLink, renderImage }: MarkdownProps) => {
  // Memoised: new components would render every code block again with each word that an agent adds.
  const components = useMemo(
    () => markdownComponents({ language, onOpenLink, renderImage }),
    [language, onOpenLink, renderImage],
  );
  return (
    <div className="quorvel-markdown" data-unspaced={hasNoSpaces(content) || undefined}>
      <FormedText content={content} components={components} />
    </div>
  );
});
