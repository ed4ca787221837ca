import './conversation.css';
import { openExternalUrl } from '../../core/routes/openExternalUrl';
// Not `MarkdownContent`, which loads it later: every conversation needs it at once.
import { RenderedMarkdown } from '../../plugins/markdown/RenderedMarkdown';
import { useUiLanguage } from '../../text';
import { MessageBody } from './MessageBody';
import { splitMarkdown } from './splitMarkdown';

interface MarkdownMessageTextProps {
  text: string;
  /** More of it is on its way. */
  growing?: boolean;
}

export function MarkdownMessageText({ text, growing = false }: MarkdownMessageTextProps) {
  const language = useUiLanguage();
  const draw = (content: string, key?: number) => (
    <RenderedMarkdown key={key} content={content} language={language} onOpenLink={openExternalUrl} />
  );
  return (
    <MessageBody>
      {/* The renderer keeps what it has drawn of an equal text, so that a long answer doesn't slow down as it grows. */}
      {growing ? <div className="quorvel-growing">{splitMarkdown(text).map(draw)}</div> : draw(text)}
    </MessageBody>
  );
}
