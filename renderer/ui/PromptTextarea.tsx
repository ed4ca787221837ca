import type { ComponentProps, KeyboardEvent } from 'react';
import { classNames } from './classNames';
import { isSubmitEnter } from './isSubmitEnter';
import { CONTROL_SURFACE } from './looks';
import { TextArea } from './TextArea';

interface PromptTextareaProps extends Omit<ComponentProps<typeof TextArea>, 'onSubmit'> {
  /** Called on Enter; without it, the form around the box is submitted. */
  onSubmit?: () => void;
}

/** The box in which Enter sends and Shift+Enter starts a new line. */
export function PromptTextarea({ onSubmit, onKeyDown, className, ...rest }: PromptTextareaProps) {
  const handleKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    onKeyDown?.(event);
    if (event.defaultPrevented || !isSubmitEnter(event)) return;
    event.preventDefault();
    if (onSubmit) onSubmit();
    else event.currentTarget.form?.requestSubmit();
  };

  return (
    <TextArea
      {...rest}
      onKeyDown={handleKeyDown}
      className={classNames(CONTROL_SURFACE, 'resize-none px-3 py-2.5 leading-normal', className)}
    />
  );
}
