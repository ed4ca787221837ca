import type { Terminal } from '@xterm/xterm';

/** The `keyCode` of keys that an input method handles. */
const INPUT_METHOD_KEY = 229;
const MODIFIERS: ReadonlySet<string> = new Set(['Shift', 'Control', 'Alt', 'Meta', 'CapsLock']);

/**
 * Takes what input methods write (Korean, Japanese, Chinese) to the terminal, each text once and in order, and what comes
 * without keys, as from a panel with emoji. The emulator guesses it from its hidden field a moment later, and on a busy
 * computer sends syllables twice or not at all. Meanwhile the field itself shows, at the cursor, what is being composed.
 */
export function takeComposition(terminal: Terminal, screen: HTMLElement): () => void {
  let composing: string | null = null;
  /** Sent before the input method was done, because another key came first. */
  let sentEarly = '';
  let isInputMethodKey = false;
  let isKeyDown = false;

  const send = (text: string) => {
    if (text !== '') terminal.input(text);
  };
  const compose = (event: CompositionEvent) => {
    event.stopPropagation();
    const field = event.target as HTMLTextAreaElement;
    if (event.type === 'compositionend') {
      send(event.data.startsWith(sentEarly) ? event.data.slice(sentEarly.length) : event.data);
      composing = null;
      sentEarly = '';
      field.value = '';
    } else composing = event.type === 'compositionstart' ? '' : event.data;
    field.toggleAttribute('data-composing', composing !== null);
  };
  const press = (event: KeyboardEvent) => {
    isKeyDown = true;
    isInputMethodKey = event.keyCode === INPUT_METHOD_KEY || event.isComposing;
    if (isInputMethodKey) {
      event.stopPropagation();
      // The field holds what was typed before, for screen readers.
      if (composing === null) (event.target as HTMLTextAreaElement).value = '';
    } else if (composing && !MODIFIERS.has(event.key)) {
      send(composing.slice(sentEarly.length));
      sentEarly = composing;
    }
  };
  const insert = (event: Event) => {
    const { inputType, data } = event as InputEvent;
    if (composing === null && !isInputMethodKey && isKeyDown) return;
    event.stopPropagation();
    if (composing !== null || inputType === 'insertCompositionText') return;
    // Digits, signs and line ends that the input method lets through.
    send(inputType === 'insertText' ? (data ?? '') : /^insert(LineBreak|Paragraph)$/.test(inputType) ? '\r' : '');
    (event.target as HTMLTextAreaElement).value = '';
  };

  const listeners = new AbortController();
  // Before the emulator's own listeners.
  const options = { capture: true, signal: listeners.signal };
  for (const type of ['compositionstart', 'compositionupdate', 'compositionend'] as const) {
    screen.addEventListener(type, compose, options);
  }
  screen.addEventListener('keydown', press, options);
  screen.addEventListener('keyup', () => (isKeyDown = false), options);
  screen.addEventListener('input', insert, options);
  return () => listeners.abort();
}
