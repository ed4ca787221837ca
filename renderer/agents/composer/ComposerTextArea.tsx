import { type ComponentProps, memo, type RefObject } from 'react';
import { TextArea } from '../../ui';

interface ComposerTextAreaProps extends ComponentProps<typeof TextArea> {
  /** Paths that the mention before the caret can mean. */
  suggestions: readonly string[];
  activeSuggestionIndex: number;
  suggestionOptionRefs: RefObject<(HTMLElement | null)[]>;
  insertSuggestion(path: string): void;
}

/** From so many characters on a key could take seconds in the application's own font. */
const LONG = 20_000;
const LIST_ID = 'chat-composer-suggestions';
const optionId = (index: number) => `chat-composer-suggestion-${index}`;

/** The text of a message, as high as it is long. Above it stand the files that a mention can mean. */
export function ComposerTextArea({
  suggestions,
  activeSuggestionIndex,
  suggestionOptionRefs,
  insertSuggestion,
  ...textArea
}: ComposerTextAreaProps) {
  const isOpen = suggestions.length > 0;
  return (
    <div className="group/text relative">
      {isOpen && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are those of the text area.
        <div
          id={LIST_ID}
          role="listbox"
          aria-label="@"
          tabIndex={-1}
          // A press leaves the focus in the text.
          onMouseDown={(event) => event.preventDefault()}
          onClick={(event) => {
            const path = (event.target as Element).closest<HTMLElement>('[data-path]')?.dataset.path;
            if (path !== undefined) insertSuggestion(path);
          }}
          className="quorvel-popover absolute inset-x-0 bottom-full z-10 mb-3 max-h-60 group-not-focus-within/text:hidden"
        >
          {suggestions.map((path, index) => (
            <Suggestion
              key={path}
              path={path}
              index={index}
              isActive={index === activeSuggestionIndex}
              optionRefs={suggestionOptionRefs}
            />
          ))}
        </div>
      )}
      <TextArea
        rows={1}
        data-long={(textArea.value?.length ?? 0) > LONG || undefined}
        aria-label={textArea.placeholder}
        aria-controls={isOpen ? LIST_ID : undefined}
        aria-activedescendant={isOpen ? optionId(activeSuggestionIndex) : undefined}
        {...textArea}
      />
    </div>
  );
}

interface SuggestionProps {
  path: string;
  index: number;
  isActive: boolean;
  optionRefs: RefObject<(HTMLElement | null)[]>;
}

/** Memoised: a lone "@" offers every file of the project, and the arrow keys change only two of them. */
const Suggestion = memo(({ path, index, isActive, optionRefs }: SuggestionProps) => (
  <div
    ref={(element) => {
      optionRefs.current[index] = element;
    }}
    id={optionId(index)}
    role="option"
    tabIndex={-1}
    aria-selected={isActive}
    data-path={path}
    className="quorvel-option cursor-pointer text-label [content-visibility:auto] [contain-intrinsic-height:2.25rem]"
  >
    <span className="truncate">@{path}</span>
  </div>
));
