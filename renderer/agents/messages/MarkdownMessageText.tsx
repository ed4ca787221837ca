import './conversation.css';
import { openExternalUrl } from '../../core/routes/openExternalUrl';
// Not `MarkdownContent`, which loads it later: every conversation needs it at once.
import { type MarkdownProps, RenderedMarkdown } from '../../plugins/markdown/RenderedMarkdown';
import { useUiLanguage } from '../../text';
import { classNames } from '../../ui';
import { MessageBody } from './MessageBody';
import { MessagePicture } from './MessagePicture';
import { splitMarkdown } from './splitMarkdown';

interface MarkdownMessageTextProps {
  text: string;
  /** More of it is on its way. */
  growing?: boolean;
}

/** Defined once: another function would render every text again. */
const renderPicture: MarkdownProps['renderImage'] = (picture) => <MessagePicture {...picture} />;

export function MarkdownMessageText({ text, growing = false }: MarkdownMessageTextProps) {
  const language = useUiLanguage();
  return (
    <MessageBody>
      {/* Nothing of a long answer is drawn again as it grows, nor when it is complete. */}
      <div className={classNames('quorvel-written', growing && 'quorvel-growing')}>
        {splitMarkdown(text).map((piece, index) => (
          <RenderedMarkdown
            // biome-ignore lint/suspicious/noArrayIndexKey: pieces keep their places.
            key={index}
            content={piece}
            language={language}
            onOpenLink={openExternalUrl}
            renderImage={renderPicture}
          />
        ))}
      </div>
    </MessageBody>
  );
}
