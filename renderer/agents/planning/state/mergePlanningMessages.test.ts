// @vitest-environment node
import { expect, it } from 'vitest';
import type { ChatMessage } from '../../sessions/chatMessage';
import { mergePlanningMessages } from './mergePlanningMessages';

/** "user 41 Hello", "assistant - Failed", "card 41 Questions"; those of the service begin with "history_". */
function message(written: string): ChatMessage {
  const [who = '', turn = '', ...words] = written.split(' ');
  const role = who.replace('history_', '') as 'user' | 'assistant';
  const isCard = role !== 'user' && role !== 'assistant';
  return {
    id: written,
    role: isCard ? 'assistant' : role,
    kind: isCard ? 'curation' : 'text',
    text: words.join(' '),
    ...(turn !== '-' && { workChannelMessageId: Number(turn) }),
    ...(isCard && { park: { parkId: 'p', userQuery: '', prompts: [] } }),
  } as ChatMessage;
}
const merged = (base: string[], incoming: string[]) =>
  mergePlanningMessages(base.map(message), incoming.map(message)).map(({ id }) => id);

it.each([
  {
    what: 'takes the service’s copies, and leaves what only this computer knows at the end',
    base: ['user 41 Hi', 'assistant 41 Hello', 'user - Not sent'],
    incoming: ['history_user 41 Hi', 'history_assistant 41 Hello'],
    result: ['history_user 41 Hi', 'history_assistant 41 Hello', 'user - Not sent'],
  },
  {
    what: 'keeps questions behind their turn, and failures where they were',
    base: ['user - Early', 'user 41 Hi', 'card 41 Questions', 'user - Lost', 'assistant - Failed', 'user 42 Answer'],
    incoming: ['history_user 41 Hi', 'history_user 42 Answer', 'history_assistant 42 Done', 'history_user 43 More'],
    result: [
      'user - Early',
      'history_user 41 Hi',
      'card 41 Questions',
      'user - Lost',
      'assistant - Failed',
      'history_user 42 Answer',
      'history_assistant 42 Done',
      'history_user 43 More',
    ],
  },
  {
    what: 'keeps older parts of the history before what followed them',
    base: [
      'history_user 1 Old',
      'card 1 Questions',
      'history_user 2 Older',
      'history_user 41 Hi',
      'assistant 41 Hello',
    ],
    incoming: ['history_user 41 Hi', 'history_assistant 41 Hello'],
    result: [
      'history_user 1 Old',
      'card 1 Questions',
      'history_user 2 Older',
      'history_user 41 Hi',
      'history_assistant 41 Hello',
    ],
  },
  {
    what: 'keeps in order what the service tells under one number: questions, their answers, and what follows',
    base: ['user 41 Hi', 'card 41 Questions', 'user 41 Storms', 'assistant 41 Done'],
    incoming: ['history_user 41 Hi', 'history_user 41 Storms', 'history_assistant 41 Done'],
    result: ['history_user 41 Hi', 'card 41 Questions', 'history_user 41 Storms', 'history_assistant 41 Done'],
  },
  {
    what: 'keeps a question above its answer when the history begins between them',
    base: ['user 41 Hi', 'assistant 41 Hello', 'user 42 More', 'assistant 42 Done'],
    incoming: ['history_assistant 41 Hello', 'history_user 42 More', 'history_assistant 42 Done'],
    result: ['user 41 Hi', 'history_assistant 41 Hello', 'history_user 42 More', 'history_assistant 42 Done'],
  },
  {
    what: 'changes nothing where nothing comes in',
    base: ['user - Hi', 'history_user 41 Hi'],
    incoming: [],
    result: ['user - Hi', 'history_user 41 Hi'],
  },
])('$what', ({ base, incoming, result }) => {
  expect(merged(base, incoming)).toEqual(result);
});

it('shows questions once, with the answers that they have here', () => {
  const questions = (id: string, interactionId: string): ChatMessage => ({
    id,
    role: 'assistant',
    kind: 'curation',
    text: 'Which?',
    workChannelMessageId: 41,
    park: { parkId: interactionId, interactionId, userQuery: '', prompts: [] },
  });
  const answered = { ...questions('own', 'i'), answers: {} } as ChatMessage;
  const [prompt, again, other] = [
    message('history_user 41 Hi'),
    questions('history_9', 'i'),
    questions('history_10', 'j'),
  ];
  expect(mergePlanningMessages([answered], [prompt, again, other])).toEqual([prompt, other, answered]);
});

it('remembers the files that went with a message, of which the service keeps no more than the text', () => {
  const attachments = [{ label: 'storm.png' }];
  const own = { ...message('user 41 Hi'), attachments } as ChatMessage;
  const history = [message('history_user 41 Hi')];
  const once = mergePlanningMessages([own], history);
  expect(once).toEqual([{ ...history[0], attachments }]);
  expect(mergePlanningMessages(once, history)).toEqual(once);
});
