import { type ComponentPropsWithRef, useImperativeHandle, useLayoutEffect, useReducer, useRef } from 'react';
import { hasNoSpaces } from './hasNoSpaces';

interface TextAreaProps extends ComponentPropsWithRef<'textarea'> {
  value?: string;
}

/**
 * A text area in which Ctrl+Z takes back words, not letters. React writes into one that it controls at each key, and with
 * that the browser begins a new step; here `value` is written only where it is another text than the one that is there.
 */
export function TextArea({ ref, value, onChange, ...textArea }: TextAreaProps) {
  const element = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => element.current!, []);
  // Forces a render: a caller that rejects what was typed doesn't render by itself.
  const [, checkText] = useReducer((checks: number) => checks + 1, 0);
  useLayoutEffect(() => {
    const { current } = element;
    if (current && value !== undefined && current.value !== value) current.value = value;
  });
  return (
    <textarea
      {...textArea}
      ref={element}
      data-unspaced={hasNoSpaces(value ?? '') || undefined}
      onChange={(event) => {
        onChange?.(event);
        checkText();
      }}
    />
  );
}
