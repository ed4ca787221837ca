// @vitest-environment node
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../sessions/chatMessage';
import { withMissingTurns } from './withMissingTurns';

/**
 * A message with this text gets an empty attachments list. That is enough for it to count as
 * files, because only undefined is tested for.
 */
const FILES = 'Please see the attached files.';

/** "user 41 Hello"; "-" for a message without the service's number. */
function message(written: string): ChatMessage {
  // Only spaces separate, so the line break in "Count\nto six" stays in the text. The whole string
  // is also the id: equal strings in both lists are the same message.
  const [role = '', turn = '', ...words] = written.split(' ');
  const number = turn === '-' ? {} : { workChannelMessageId: Number(turn) };
  const text = words.join(' ');
  return {
    id: written,
    role,
    kind: 'text',
    text,
    ...number,
    ...(text === FILES && { attachments: [] }),
  } as ChatMessage;
}
/**
 * Writes the result in the notation of the input, with "-" for a missing number. Ids aren't
 * compared.
 */
const numbered = (shown: string[], history: string[]) =>
  withMissingTurns(shown.map(message), history.map(message)).map(
    ({ role, text, workChannelMessageId = '-' }) => `${role} ${workChannelMessageId} ${text}`,
  );

// In the second case, the first "Yes" without a number takes 42. "Never" finds no equal text and
// isn't last, so it stays as it is, and the last "Yes" takes 43, since 42 is already claimed. The
// results are as long as the shown lists: history gives numbers, but adds no messages.
it.each([
  {
    what: 'knows a prompt that was kept before the service had answered',
    shown: ['user 41 Hi', 'assistant 41 Hello', 'user - Count to six'],
    history: ['user 41 Hi', 'assistant 41 Hello', 'user 43 Count\nto six', 'assistant 43 One'],
    result: ['user 41 Hi', 'assistant 41 Hello', 'user 43 Count to six'],
  },
  {
    what: 'keeps equal prompts apart, and leaves alone what was never taken',
    shown: ['user 41 Yes', 'user - Yes', 'assistant - Offline', 'user - Never', 'assistant - Offline', 'user - Yes'],
    history: ['user 41 Yes', 'user 42 Yes', 'user 43 Yes'],
    result: ['user 41 Yes', 'user 42 Yes', 'assistant - Offline', 'user - Never', 'assistant - Offline', 'user 43 Yes'],
  },
  {
    what: 'knows an answer that has the number of its questions',
    shown: ['user 41 Hi', 'user - Storms'],
    history: ['user 41 Hi', 'user 41 Storms'],
    result: ['user 41 Hi', 'user 41 Storms'],
  },
  {
    what: 'takes files that were sent last for the service’s next message, however that is worded',
    shown: ['user 41 Hi', `user - ${FILES}`],
    history: ['user 41 Hi', 'user 42 storm.png'],
    result: ['user 41 Hi', `user 42 ${FILES}`],
  },
  {
    what: 'takes nothing that a colleague has said meanwhile for the last message',
    shown: ['user 41 Hi', 'user - Mine'],
    history: ['user 41 Hi', 'user 42 Theirs'],
    result: ['user 41 Hi', 'user - Mine'],
  },
])('$what', ({ shown, history, result }) => expect(numbered(shown, history)).toEqual(result));
