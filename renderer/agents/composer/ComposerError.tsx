import { useSourceText, useUiText } from '../../text';

/** Why a message can't go out. The composer's own messages appear in the user's language, those of others as they are. */
export function ComposerError({ message }: { message: string }) {
  const source = useSourceText();
  const ui = useUiText();
  return (
    <p role="alert" className="text-label text-danger">
      {ui(source(message))}
    </p>
  );
}
