import { openExternalUrl } from '../../core/routes/openExternalUrl';
import { MarkdownContent } from '../../plugins/markdown/MarkdownContent';
import { useUiLanguage } from '../../text';
import { MessageBody } from './MessageBody';

export function MarkdownMessageText({ text }: { text: string }) {
  const language = useUiLanguage();
  return (
    <MessageBody>
      <MarkdownContent content={text} language={language} onOpenLink={openExternalUrl} />
    </MessageBody>
  );
}
