import {
  type ChangeEvent,
  type ClipboardEvent,
  type KeyboardEvent,
  type SyntheticEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { comparableText } from '../../core/comparableText';
import { dedupeDroppedFiles, isImageFile, urlResourceType } from './attachments';
import { CODE_REFERENCE_MIME, type CodeReference, parseCodeReferenceClipboard } from './codeReferences';
import { findHttpsUrls, insertAtRange, liftUrlsFromText, removeRange } from './textTokens';

/** Puts a text into the composer. Each new record does so once, whatever it holds. */
export interface DraftRequest {
  id: number | string;
  text: string;
}

interface ComposerInput {
  /** What is there at first. */
  keptText?: string;
  draftRequest?: DraftRequest;
  /** Links leave the text and become chips. */
  liftsLinks: boolean;
  referenceCandidates: readonly { path: string }[];
  codeReferences: readonly CodeReference[];
  updateCodeReferences(references: CodeReference[]): void;
  addExternalUrls(urls: string[]): void;
  addFiles(files: File[]): void;
  clearError(): void;
}

/** The mention that is being written before the caret: "@" and what follows it. */
const mentionBefore = (text: string, caret: number): string | null =>
  /(?:^|[ \t\r\n])(@\S*)$/.exec(text.slice(0, caret))?.[1] ?? null;

/** Enter and arrows belong to the input method while it puts a syllable together. */
const isComposing = ({ nativeEvent }: KeyboardEvent) => nativeEvent.isComposing || nativeEvent.keyCode === 229;

const hasWords = (html: string) => /\S/.test(new DOMParser().parseFromString(html, 'text/html').body.textContent);

const NONE: readonly string[] = [];

/** The text of a message while it is written, with the files that it can mention. */
export function useComposerInput({
  keptText = '',
  draftRequest,
  liftsLinks,
  referenceCandidates,
  codeReferences,
  updateCodeReferences,
  addExternalUrls,
  addFiles,
  clearError,
}: ComposerInput) {
  const [draft, setDraft] = useState(keptText);
  const [caret, setCaret] = useState(keptText.length);
  const [storedIndex, setStoredIndex] = useState(0);
  const [dismissed, setDismissed] = useState<string | null>(null);
  const textAreaRef = useRef<HTMLTextAreaElement>(null);
  const suggestionOptionRefs = useRef<(HTMLElement | null)[]>([]);
  /** Where the caret belongs once the new text is there. */
  const nextCaret = useRef<number | null>(null);

  const mention = mentionBefore(draft, caret);
  const [shownMention, setShownMention] = useState(mention);
  if (mention !== shownMention) {
    setShownMention(mention);
    setStoredIndex(0);
    setDismissed(null);
  }
  const suggestions = useMemo(() => {
    if (mention === null || mention === dismissed) return NONE;
    const start = comparableText(mention.slice(1));
    return referenceCandidates.flatMap(({ path }) => (comparableText(path).startsWith(start) ? path : []));
  }, [mention, dismissed, referenceCandidates]);
  const activeSuggestionIndex = suggestions.length > 0 ? storedIndex % suggestions.length : 0;

  const write = (text: string, at: number) => {
    setDraft(text);
    setCaret(at);
    nextCaret.current = at;
  };

  // After every render: the browser puts the caret behind a text that it didn't write itself.
  useLayoutEffect(() => {
    const at = nextCaret.current;
    nextCaret.current = null;
    if (at === null) return;
    textAreaRef.current?.focus();
    textAreaRef.current?.setSelectionRange(at, at);
  });

  useLayoutEffect(() => {
    suggestionOptionRefs.current[activeSuggestionIndex]?.scrollIntoView?.({ block: 'nearest' });
  }, [activeSuggestionIndex]);

  const [takenRequest, setTakenRequest] = useState<DraftRequest | undefined>(undefined);
  if (draftRequest !== takenRequest) {
    setTakenRequest(draftRequest);
    if (draftRequest) {
      setDraft(draftRequest.text);
      setCaret(draftRequest.text.length);
    }
  }
  useLayoutEffect(() => {
    if (!draftRequest) return;
    const { length } = draftRequest.text;
    textAreaRef.current?.focus();
    textAreaRef.current?.setSelectionRange(length, length);
  }, [draftRequest]);

  /** The mention becomes a chip, and leaves the text. */
  const insertSuggestion = (path: string) => {
    const end = textAreaRef.current?.selectionEnd ?? caret;
    const start = end - (mentionBefore(draft, end)?.length ?? 0);
    write(removeRange(draft, start, end), start);
    updateCodeReferences([...codeReferences, { path }]);
    clearError();
  };

  const onChange = ({ currentTarget, nativeEvent }: ChangeEvent<HTMLTextAreaElement>) => {
    const { value, selectionStart } = currentTarget;
    const at = selectionStart === 0 && draft === '' ? value.length : (selectionStart ?? value.length);
    // Changing the text now would break up the syllable that is being composed.
    const composing = 'isComposing' in nativeEvent && nativeEvent.isComposing;
    const { text, cursor, urls } =
      liftsLinks && !composing ? liftUrlsFromText(value, at) : { text: value, cursor: at, urls: [] };
    if (urls.length === 0) {
      setDraft(value);
      setCaret(at);
      return;
    }
    write(text, cursor);
    addExternalUrls(urls);
  };

  const onPaste = (event: ClipboardEvent<HTMLTextAreaElement>) => {
    const { clipboardData, currentTarget } = event;
    const reference = parseCodeReferenceClipboard(clipboardData.getData(CODE_REFERENCE_MIME));
    if (reference) {
      event.preventDefault();
      const { version: _, ...chip } = reference;
      updateCodeReferences([...codeReferences, chip]);
      clearError();
      return;
    }
    const pasted = clipboardData.getData('text/plain');
    const links = findHttpsUrls(pasted);
    const ofItems = Array.from(clipboardData.items, (item) => (item.kind === 'file' ? item.getAsFile() : null));
    const files = [...clipboardData.files, ...ofItems.filter((file) => file !== null)];
    const hasImageLink = links.some(({ raw }) => urlResourceType(raw) === 'image');
    const pictures = hasImageLink ? [] : dedupeDroppedFiles(files).filter(isImageFile);
    // Spreadsheets and text programs add a picture of the words that were copied.
    const isOfWords = pictures.length > 0 && pasted !== '' && hasWords(clipboardData.getData('text/html'));
    const images = isOfWords ? [] : pictures;
    const lifted = liftsLinks ? links : [];
    // The words that come with a picture alone are its name, or the place where it is from.
    if (lifted.length > 0 || (images.length > 0 && links.length === 0)) event.preventDefault();
    addExternalUrls(lifted.map(({ raw }) => raw));
    addFiles(images);
    if (lifted.length === 0) return;
    const rest = lifted.reduceRight((text, { start, end }) => removeRange(text, start, end), pasted);
    const { text, cursor } = insertAtRange(draft, currentTarget.selectionStart, currentTarget.selectionEnd, rest);
    write(text, cursor);
  };

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>, send: () => void) => {
    if (isComposing(event)) return;
    const active = suggestions[activeSuggestionIndex];
    const act = (action: () => void) => {
      event.preventDefault();
      action();
    };
    if (event.key === 'Enter' && !event.shiftKey) {
      act(() => (active === undefined ? send() : insertSuggestion(active)));
    } else if (active !== undefined) {
      const { length } = suggestions;
      if (event.key === 'Tab' && !event.shiftKey) act(() => insertSuggestion(active));
      else if (event.key === 'ArrowDown') act(() => setStoredIndex(activeSuggestionIndex + 1));
      else if (event.key === 'ArrowUp') act(() => setStoredIndex(activeSuggestionIndex + length - 1));
      else if (event.key === 'Escape') {
        event.stopPropagation();
        act(() => setDismissed(mention));
      }
    }
  };

  return {
    draft,
    textAreaRef,
    suggestionOptionRefs,
    suggestions,
    activeSuggestionIndex,
    onChange,
    onSelect: ({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>) => setCaret(currentTarget.selectionStart),
    onPaste,
    onKeyDown,
    insertSuggestion,
    /** Puts a text in the place of what is there. */
    replace: (text: string) => write(text, text.length),
    /** Takes out what was sent. Somebody may have written on meanwhile. */
    reset(sent: string) {
      setDraft((now) => (now.startsWith(sent) ? now.slice(sent.length) : ''));
      setCaret(0);
      setStoredIndex(0);
    },
  };
}
