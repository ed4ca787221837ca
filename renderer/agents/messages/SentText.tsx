import { useId, useState } from 'react';
import { useUiText } from '../../text';
import { BaseButton } from '../../ui';
import { MarkdownMessageText } from './MarkdownMessageText';

/** Who sends more has pasted it: a log, a file, a table. */
const FOLDED_FROM = 4000;
const SEEN_CHARACTERS = 800;
const SEEN_LINES = 12;

function beginningOf(text: string): string {
  const lines = text.slice(0, SEEN_CHARACTERS).split('\n').slice(0, SEEN_LINES);
  return `${lines.join('\n').trimEnd()}…`;
}

/** What people have said. The rest of a long text is drawn once somebody wants to see it. */
export function SentText({ text }: { text: string }) {
  const ui = useUiText();
  const id = useId();
  const [isOpen, setIsOpen] = useState(false);
  if (text.length < FOLDED_FROM) return <MarkdownMessageText text={text} />;
  return (
    <>
      <div id={id}>
        {isOpen ? <MarkdownMessageText text={text} /> : <p className="whitespace-pre-wrap">{beginningOf(text)}</p>}
      </div>
      <BaseButton
        size="sm"
        variant="ghost"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setIsOpen(!isOpen)}
        className="-ml-2 self-start"
      >
        {ui(isOpen ? 'Show less' : 'Show all')}
      </BaseButton>
    </>
  );
}
