import { openExternalUrl } from '../../core/routes/openExternalUrl';
import { useUiLanguage } from '../../text';
import { MarkdownContent } from '../../plugins/markdown/MarkdownContent';
import { MessageBody } from './MessageBody';

export function MarkdownMessageText({ text }: { text: string }) {
  const language = useUiLanguage();
  return (
    <MessageBody>
      <MarkdownContent content={text} language={language} onOpenLink={openExternalUrl} />
    </MessageBody>
  );
}
