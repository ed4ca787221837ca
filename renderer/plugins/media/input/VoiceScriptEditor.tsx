import { Plus, X } from 'lucide-react';
import { type ClipboardEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation, useUiLanguage } from '../../../text';
import { BaseButton, IconButton, isSubmitEnter, TextArea, ToolbarSelect } from '../../../ui';
import {
  DEFAULT_EMOTION,
  parseVoiceScript,
  serializeVoiceScript,
  VOICE_EMOTIONS,
  type VoiceScriptRow,
} from '../../inputs/voiceScript';
import { voiceSentenceLabels } from '../../workspace-kit/voiceSentenceLabels';

interface VoiceScriptEditorProps {
  prompt: string;
  onPromptChange(prompt: string): void;
  maxLength: number;
  onSubmit(): void;
}

/** The lines that a voice speaks, each with its emotion. Enter generates, Shift+Enter begins the next sentence. */
export function VoiceScriptEditor({ prompt, onPromptChange, maxLength, onSubmit }: VoiceScriptEditorProps) {
  const { t } = useTranslation();
  const { counter, labels } = voiceSentenceLabels(useUiLanguage(), prompt.length, maxLength);
  const [held, setHeld] = useState({ prompt, rows: parseVoiceScript(prompt) });
  // Rows that are being written, empty ones too, outlive the prompt that they make.
  if (held.prompt !== prompt) setHeld({ prompt, rows: parseVoiceScript(prompt) });
  const { rows } = held;

  const list = useRef<HTMLOListElement>(null);
  const focusRow = useRef<number | null>(null);
  useEffect(() => {
    if (focusRow.current === null) return;
    list.current?.querySelectorAll('textarea')[focusRow.current]?.focus();
    focusRow.current = null;
  });

  const setRows = (next: VoiceScriptRow[]) => {
    const written = serializeVoiceScript(next);
    setHeld({ prompt: written, rows: next });
    onPromptChange(written);
  };
  const replace = (index: number, ...by: VoiceScriptRow[]) => setRows(rows.toSpliced(index, 1, ...by));
  const addAfter = (index: number) => {
    focusRow.current = index + 1;
    setRows(rows.toSpliced(index + 1, 0, { emotion: DEFAULT_EMOTION, text: '' }));
  };
  const write = (index: number, row: VoiceScriptRow, text: string) => {
    // What is pasted may have several lines.
    const [first = '', ...more] = text.split('\n');
    replace(index, { ...row, text: first }, ...(more.length > 0 ? parseVoiceScript(more.join('\n')) : []));
  };
  const paste = (event: ClipboardEvent<HTMLTextAreaElement>, index: number) => {
    const { selectionStart, selectionEnd, value } = event.currentTarget;
    const script = parseVoiceScript(event.clipboardData.getData('text/plain').trim().replaceAll('\r\n', '\n'));
    // A script brings its own emotions. One line without any is only another text for the row.
    const isScript = script.length > 1 || script[0]?.emotion !== DEFAULT_EMOTION;
    if (!isScript || selectionStart > 0 || selectionEnd < value.length) return;
    event.preventDefault();
    replace(index, ...script);
  };
  const handleKey = (event: KeyboardEvent, index: number) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (isSubmitEnter(event)) onSubmit();
    else addAfter(index);
  };

  return (
    <section aria-label={labels.title} className="quorvel-form-controls__prompt quorvel-script">
      <header>
        <span>{labels.title}</span>
        <small className="tabular-nums">{counter}</small>
      </header>
      <ol ref={list}>
        {rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place in the script.
          <li key={index}>
            <div className="flex items-center justify-between pr-1">
              <ToolbarSelect
                ariaLabel={labels.emotion}
                options={VOICE_EMOTIONS.map(({ label, textKey }) => ({ value: label, label: t(textKey) }))}
                value={row.emotion}
                onChange={(emotion) => replace(index, { ...row, emotion })}
              />
              {rows.length > 1 && (
                <IconButton
                  size="sm"
                  label={labels.remove}
                  icon={<X aria-hidden />}
                  onClick={() => {
                    focusRow.current = Math.max(0, index - 1);
                    replace(index);
                  }}
                />
              )}
            </div>
            <TextArea
              rows={1}
              aria-label={labels.sentence(index)}
              placeholder={index === 0 ? labels.first : labels.next}
              value={row.text}
              onChange={({ target }) => write(index, row, target.value)}
              onPaste={(event) => paste(event, index)}
              onKeyDown={(event) => handleKey(event, index)}
            />
          </li>
        ))}
      </ol>
      <BaseButton size="sm" variant="ghost" onClick={() => addAfter(rows.length - 1)}>
        <Plus aria-hidden />
        {labels.add}
      </BaseButton>
    </section>
  );
}
