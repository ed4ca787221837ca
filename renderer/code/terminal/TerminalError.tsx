import { useUiText } from '../../text';
import { Button } from '../../ui';

/** What went wrong with the terminals, and the way to begin again. */
export function TerminalError({ message, onRetry }: { message: string; onRetry(): void }) {
  const ui = useUiText();
  return (
    <div role="alert" className="terminal__error">
      <span>{message}</span>
      <Button variant="ghost" size="sm" onClick={onRetry}>
        {ui('Retry')}
      </Button>
    </div>
  );
}
