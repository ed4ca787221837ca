// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MockCodeAgent } from './mockCodeAgent';
import { MockPlanningAgent } from './mockPlanningAgent';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function atOnce<T>(answer: Promise<T>): Promise<T> {
  await vi.runAllTimersAsync();
  return answer;
}

it('scaffolds one file for whatever is asked first, and writes no more afterwards', async () => {
  const agent = new MockCodeAgent();
  const turn = (userText: string, isFirstTurn = true) =>
    atOnce(
      agent.processTurn({
        sessionId: 's',
        userText,
        lang: { engineName: 'Godot', language: 'GDScript', ext: 'gd' },
        isFirstTurn,
        modelId: 'quorvel-code-v1',
      }),
    );
  const { messages, scaffold } = await turn('Player Controller');
  expect(scaffold?.fileName).toBe('PlayerController.gd');
  expect(messages[1]).toMatchObject({ edits: [{ path: 'scripts/PlayerController.gd', action: 'created' }] });
  expect(scaffold?.content).toMatch(/^\/\/ Player Controller \(Godot \/ GDScript\)\n/);

  const strange = await turn('../../etc/passwd?\nrun()');
  expect(strange.scaffold?.fileName).toBe('.._.._etc_passwd_run().gd');
  expect(strange.scaffold?.content).not.toMatch(/^run/m);
  expect((await turn('More', false)).scaffold).toBeUndefined();
});

it('plans in three steps, whether the answers are typed or chosen', async () => {
  const agent = new MockPlanningAgent();
  const first = await atOnce(agent.processTurn({ state: agent.createInitialState(), text: 'Puzzle' }));
  expect(first.messages).toMatchObject([{ kind: 'choices' }]);
  const answers = [{ questionId: 'platform', selectedOptionIds: ['web', 'pc'] }];
  const second = await atOnce(agent.continueCuration({ channelName: '', state: first.state, answers }));
  expect(second.documents).toMatchObject([{ version: 1, markdown: expect.stringContaining('platform: web, pc') }]);

  let { state } = second;
  for (const [text, version] of [
    ['Add cats', 2],
    ['Add dogs', 3],
  ] as const) {
    const noted = await atOnce(agent.processTurn({ state, text }));
    expect(noted.documents).toMatchObject([
      { version, markdown: expect.stringMatching(`## Notes\\n\\n- ${text}\\n$`) },
    ]);
    state = noted.state;
  }
  expect((await atOnce(agent.processTurn({ state: { step: 2, answers: {} }, text: 'Hm' }))).documents).toBeUndefined();
});
