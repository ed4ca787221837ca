// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AccountChanged, ApiError } from '../../core/api/apiError';
import { startGenerationApp } from '../testing/generationApp';
import { GenerationResultUnconfirmed } from './generationErrors';
import { HttpMediaGenerationService } from './httpMediaGenerationService';
import type { MediaGenerateRequest } from './mediaGeneration';

const ART = '/plugins/art-generator';
const SPRITE = '/plugins/curation-generator/sprite-sheet/generate';
const HISTORY = '/ai-workspace/work-channels/5/history';
const PROJECT_HISTORY = '/ai-workspace/projects/7/history';
/**
 * The address has an encoded space and a query, so that the name made from it can be checked:
 * `a%20b.png?x=1` has to become `a b.png`.
 */
const url = 'https://files.example/a%20b.png?x=1';
/**
 * The usual reply to a request. Throughout the tests 40 is the message of the request itself, 39
 * an earlier one and 41 a later one in the same channel, so a result taken from 39 or 41 belongs
 * to somebody else.
 */
const accepted = { workChannelId: 5, workChannelMessageId: 40 };

/**
 * Both are replaced before each test. A test that restarts the application also makes a new
 * service, so that recovery has to work from the saved jobs and not from what the old service
 * still had in memory.
 */
let app: Awaited<ReturnType<typeof startGenerationApp>>;
let service: HttpMediaGenerationService;

// By default the service accepts each artwork request and the channel's history is empty, so a
// result has to come over the stream unless a test says otherwise. A test changes this by
// registering the same method and path again, also while a request is under way.
beforeEach(async () => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  app = await startGenerationApp();
  app.server.on('POST', ART, () => accepted).on('GET', HISTORY, () => ({ items: [] }));
  service = new HttpMediaGenerationService(app.ports);
});
afterEach(() => {
  // Many tests switch to fake timers and leave them on. Without this the next test would start
  // with a clock that stands still.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Starts a generation and hands back its promise without waiting for it, because the tests have to
 * play the service while it runs. `more` is spread last and replaces whole fields: new `inputs`
 * would not be merged with the ones here.
 */
function generate(pluginType = 'image.artwork', more: Partial<MediaGenerateRequest> = {}) {
  const done = service.generate({
    context: app.contextOf(pluginType),
    config: { outputKind: 'image', creditCost: 10 },
    inputs: { prompt: 'a hero', referenceCount: 0, dropdowns: { ratio: '2048x1152' }, curation: {} },
    referenceFiles: [],
    ...more,
  });
  // A generation may fail before the test gets to await it, which Node would report as an
  // unhandled rejection. The empty handler prevents that, and as the original promise is returned,
  // the test still sees the failure.
  done.catch(() => {});
  return done;
}

/**
 * A network failure has status 0. What tells the cases apart is `networkCode` in the diagnostic:
 * after ERR_CONNECTION_RESET the request may have arrived, after ERR_INTERNET_DISCONNECTED it can
 * not have.
 */
const fail = (diagnostic: object) => {
  throw new ApiError('NETWORK_ERROR', 0, diagnostic, 'NETWORK_ERROR');
};
/**
 * The jobs come newest first, so this is the job of the last call of `generate`. Before a job is
 * written it is undefined.
 */
const latestJob = async () => (await app.jobs())[0];
/**
 * Tests wait for this before they send events that are meant to come after the reply. Under fake
 * timers `vi.waitFor` moves the clock forward itself while it polls, so it works with both clocks.
 */
const whenRunning = () => vi.waitFor(async () => expect(await latestJob()).toMatchObject({ status: 'running' }));
/**
 * A message as the history of a channel lists it, finished and with a result unless `more` says
 * otherwise. `more` replaces `content` as a whole, so `{ content: {} }` is a finished message
 * without a result.
 */
const message = (id: number, more: object = {}) => ({
  id,
  role: 'assistant',
  status: 'completed',
  createdAt: '2026-06-18T12:00:00Z',
  content: { result: url },
  ...more,
});

it('follows a request from its form to its outputs, and keeps the channel for the next one', async () => {
  const onAccepted = vi.fn();
  const save = vi.spyOn(app.ports.queue, 'save');
  // Events may be faster than the reply.
  app.server.on('POST', ART, () => {
    // At this point the reply that names message 40 has not been given, so the service can not
    // know yet that these events are its own.
    for (let event = 0; event < 2; event += 1) app.stream.emit('streaming', 40);
    return accepted;
  });
  const done = generate('image.artwork', { onAccepted });
  // The form is read after this, because `onAccepted` proves that the request has been sent and
  // answered. The exact count also shows that early events don't announce the message a second
  // time.
  await vi.waitFor(() => expect(onAccepted).toHaveBeenCalledExactlyOnceWith(40));
  expect(app.server.to(ART)[0]?.form?.fields).toEqual({
    projectId: '7',
    prompt: 'a hero',
    aspectRatio: '2048x1152',
    imageType: 'illustration',
  });

  // Along with the two early ones this makes 17 events for message 40. The same number is also
  // sent in channel 6, as a message belongs to a request by its channel and its number together.
  for (let event = 0; event < 15; event += 1) {
    app.stream.emit('streaming', 40);
    app.stream.emit('streaming', 40, undefined, 6);
  }
  app.stream.emit('completed', 40, { result: url, apng: 'https://files.example/a.apng' });

  // What both outputs have in common. The seed is the number of the message as text, and the ids
  // are built from it too: `out_40` for the result and `out_40_apng` for its animated version.
  const output = { kind: 'image', aspect: '2048x1152', seed: '40' };
  // The outputs are handed over first, and `kept` settles once they are saved. The files and the
  // end of the job may be looked at only after `kept`.
  const { outputs, historyEntry, kept } = await done;
  expect(await kept).toMatchObject({ isKept: true });
  expect(outputs).toEqual([
    { ...output, id: 'out_40', name: 'a b.png', url },
    { ...output, id: 'out_40_apng', name: 'a.apng', url: 'https://files.example/a.apng', animated: true },
  ]);
  expect(historyEntry).toMatchObject({ origin: 'server', id: 'msg_40', creditCost: 10, outputs });
  expect(app.results()).toHaveLength(2);
  expect(await latestJob()).toMatchObject({ status: 'succeeded', progress: 100, result: { url }, label: 'Maker' });
  // The progress starts at 0, then goes from 10 in steps of five: with 17 values the last is 10 +
  // 16 * 5 = 90. It stays at 90 however many events follow, and reaches 100 when the result is
  // saved.
  const progress = save.mock.calls.map(([job]) => job.progress);
  // Noted once more before its files are saved.
  expect(progress).toEqual([0, ...Array.from({ length: 17 }, (_, step) => 10 + step * 5), 90, 100]);
  // Each generation has to take its listener off the stream when it ends. Otherwise finished ones
  // would go on handling the events of later requests.
  expect(app.stream.listenerCount).toBe(0);

  // The first request went out without a channel. Its reply named channel 5, and the second
  // request has to carry that number, which a form sends as text.
  void generate();
  await vi.waitFor(() => expect(app.server.to(ART)).toHaveLength(2));
  expect(app.server.to(ART)[1]?.form?.fields).toMatchObject({ workChannelId: '5' });
});

describe('whose result it is', () => {
  it('sees a result that comes before the reply', async () => {
    // Both ends arrive before the reply says that 40 is the request's own number. They have to be
    // held back until then: whoever takes the first one gets `old.png`.
    app.server.on('POST', ART, () => {
      app.stream.emit('completed', 39, { result: 'https://files.example/old.png' });
      app.stream.emit('completed', 40, { result: url });
      return accepted;
    });
    expect((await generate()).outputs[0]?.url).toBe(url);
  });

  it('takes a result that comes with the reply', async () => {
    // No event is sent and the history is empty, so the reply itself is the only source of the
    // result here.
    app.server.on('POST', ART, () => ({ ...accepted, status: 'completed', content: { result: url } }));
    expect((await generate()).outputs[0]?.url).toBe(url);
  });

  // In each case something ends in the channel but can't be tied to the request: the number is a
  // later one, the event has none, or the reply gave none to compare with. Taking the result
  // anyway could save another request's image under this job.
  it.each([
    ['a later message', 41, accepted],
    ['an event without a message', null, accepted],
    ['a reply without a message', 40, { workChannelId: 5 }],
  ])('is not known after %s', async (_what, messageId, reply) => {
    app.server.on('POST', ART, () => reply);
    const done = generate();
    await whenRunning();
    // None of these three may settle the job: the right number in the wrong channel, an `error`
    // event, and the end of the earlier message 39.
    app.stream.emit('completed', 40, { result: url }, 6);
    app.stream.emit('error', 40);
    app.stream.emit('completed', 39, { result: url });
    expect(await latestJob()).toMatchObject({ status: 'running' });
    app.stream.emit('completed', messageId, { result: url });
    await expect(done).rejects.toThrow(GenerationResultUnconfirmed);
    // The job keeps the channel in any case, and the number where the reply gave one. A later
    // recovery starts from these, so a number that was merely seen on the stream must not be
    // stored as if it were known.
    const requestMessageId = 'workChannelMessageId' in reply ? { requestMessageId: 40 } : {};
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
    expect((await latestJob())?.result).toEqual({ workChannelId: 5, ...requestMessageId });
  });

  // The event says that message 40 has ended but brings no content, so the content is looked up.
  // In the first case the newer 41 is listed first with another address, which shows that the
  // number decides and not the order.
  it.each([
    ['its own message', [message(41), message(40, { content: { result: 'https://x/own.png' } })], 'https://x/own.png'],
    ['one without an id', [message(41), { ...message(0), id: undefined }], url],
  ])('is read from the history where the event has none: %s', async (_what, items, expected) => {
    app.server.on('GET', HISTORY, () => ({ items }));
    const done = generate();
    await whenRunning();
    app.stream.emit('completed', 40);
    expect((await done).outputs[0]?.url).toBe(expected);
  });

  it.each([
    ['can not be read', 502],
    ['does not list it yet', { items: [message(41), message(39)] }],
  ])('stays open when the history %s, and is saved later', async (_what, answer) => {
    // With `shouldAdvanceTime` the fake clock also runs along with real time, so polling goes on
    // by itself, while the long wait below can still be skipped.
    vi.useFakeTimers({ shouldAdvanceTime: true });
    app.server.on('GET', HISTORY, () => answer);
    const done = generate();
    await whenRunning();
    app.stream.emit('completed', 40);
    // The end is known, but its content can't be had within these thirty seconds. The caller is
    // then told that the result is unconfirmed. The job doesn't fail, which is what lets the
    // recovery below pick it up.
    await vi.advanceTimersByTimeAsync(30_000);
    await expect(done).rejects.toThrow(GenerationResultUnconfirmed);
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await service.recoverPendingResults();
    expect(app.results()).toHaveLength(1);
  });
});

describe('while the stream is silent', () => {
  it('finds a result that was missed once the stream is back, also where the service lists it later', async () => {
    const done = generate();
    await whenRunning();
    // The first look finds the own message still pending beside a finished 41. It has to wait for
    // its own instead of taking the one that is ready.
    app.server.on('GET', HISTORY, () => ({ items: [message(41), message(40, { status: 'pending' })] }));
    app.stream.reopen();
    await vi.waitFor(() => expect(app.server.to(HISTORY)).toHaveLength(1));
    // The stream isn't reopened a second time, so the service has to look again by itself after a
    // look that found the message unfinished.
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    expect((await done).outputs[0]?.url).toBe(url);
  });

  it.each([
    ['a word', 'Understood.'],
    ['a question that is kept as text', 'Which way does the hero look?'],
    ['what it was asked', { prompt: 'a hero' }],
  ])('takes %s under its number for no result', async (_what, content) => {
    const done = generate();
    await whenRunning();
    // This entry has the id 90 but refers to message 40, and it counts as completed. Number and
    // status are therefore not enough: an entry is a result only if its content holds one.
    const said = message(40, { id: 90, work_channel_message_id: 40, content });
    app.server.on('GET', HISTORY, () => ({ items: [said] }));
    app.stream.reopen();
    await vi.waitFor(() => expect(app.server.to(HISTORY)).toHaveLength(1));
    app.server.on('GET', HISTORY, () => ({ items: [said, message(40)] }));
    app.stream.reopen();
    expect((await done).outputs[0]?.url).toBe(url);
    await vi.waitFor(async () => expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } }));
    // The list for people follows the same rule: of the two entries under number 40 it shows the
    // one with a result.
    expect(await service.listHistory(app.contextOf('image.artwork'))).toMatchObject([{ id: 'msg_40' }]);
  });

  it('finds one that ended between the reply and the wait, and asks again when nobody answers', async () => {
    vi.useFakeTimers();
    // The first look is answered with 503 and the second with the message. Without a repeated look
    // after a failure the generation would wait for an event that has already passed.
    const replies = [503, { items: [message(40)] }];
    app.server.on('GET', HISTORY, () => replies.shift());
    app.server.on('POST', ART, () => {
      // The stream comes back before the reply is given, so this happens when the request does not
      // know its message yet and can't look for it. The look has to be made up for once the reply
      // is there.
      app.stream.reopen();
      return accepted;
    });
    const done = generate();
    await vi.advanceTimersByTimeAsync(5000);
    expect((await done).outputs[0]?.url).toBe(url);
  });

  it('finds one whose connection died without a word, as when a laptop sleeps', async () => {
    vi.useFakeTimers();
    const done = generate();
    // Nothing at all comes over the stream and nobody reports it as reopened. The service has to
    // notice the silence by its own timer, and the result is put into the history only after the
    // first 40 seconds.
    await vi.advanceTimersByTimeAsync(40_000);
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await vi.advanceTimersByTimeAsync(30_000);
    expect((await done).outputs[0]?.url).toBe(url);
    // The dead connection was replaced, so that the next request hears of its end at once.
    expect(app.stream.ensureStarted).toHaveBeenCalledTimes(2);
    // No timer may outlive the generation, or it would go on asking the history for a request that
    // is over.
    expect(vi.getTimerCount()).toBe(0);
  });

  it('gives up after a quarter of an hour, and asks nothing for another account', async () => {
    vi.useFakeTimers();
    const done = generate();
    await vi.advanceTimersByTimeAsync(1000);
    // The request belongs to `ann`. While `bob` is signed in the reopened stream must not lead to
    // a look, since it would be made in the name of the wrong account.
    app.signIn('bob');
    app.stream.reopen();
    // Together with the first second this makes 891 seconds, just short of the limit of 900. The
    // ten seconds below bring it to 901, and the wait ends.
    await vi.advanceTimersByTimeAsync(890_000);
    expect(await latestJob()).toMatchObject({ status: 'running' });
    await vi.advanceTimersByTimeAsync(10_000);
    await expect(done).rejects.toThrow(GenerationResultUnconfirmed);
    expect(app.server.to(HISTORY)).toEqual([]);
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('a failure', () => {
  it('of the service is said in the job', async () => {
    const done = generate();
    await whenRunning();
    // The event carries no text of its own, so the message is made from the kind of the event and
    // the channel.
    app.stream.emit('timeout', 40);
    await expect(done).rejects.toThrow('Generation timeout (work channel 5).');
    expect(await latestJob()).toMatchObject({ status: 'failed', errorMessage: 'Generation timeout (work channel 5).' });
    app.server.on('POST', ART, () => 402);
    await expect(generate()).rejects.toThrow('Refused 402');
    expect(await latestJob()).toMatchObject({ status: 'failed', errorMessage: 'Refused 402' });
  });

  // All three checks have to come before the job is written and before anything is sent: a plugin
  // without an endpoint, an account that isn't the context's, and a project whose folder is gone.
  // A job written too early would stay in the list as a failure of something that was never tried.
  it('before the request leaves nothing behind', async () => {
    await expect(generate('three_d.ai_maker')).rejects.toThrow('no backend execution endpoint');
    app.signIn('bob');
    await expect(generate()).rejects.toThrow('unavailable for the current account');
    app.signIn('ann');
    vi.spyOn(app.ports.projects, 'getById').mockResolvedValue(null);
    await expect(generate()).rejects.toThrow("The project's folder is missing.");
    expect(await app.jobs()).toEqual([]);
    expect(app.server.requests).toEqual([]);
  });

  it('never makes another account pay', async () => {
    // The account changes while the stream is being connected, after the first check has passed.
    // The account therefore has to be checked again between that wait and the sending.
    app.stream.ensureStarted.mockImplementation(async () => app.signIn('bob'));
    await expect(generate()).rejects.toThrow('unavailable for the current account');
    expect(app.server.requests).toEqual([]);
  });

  it('of the disk stops nothing that is paid for', async () => {
    app.server.on('POST', ART, () => {
      // From here on each write fails, but the service has accepted the request and it will be
      // paid for. The result still has to reach the caller.
      app.disk.stopAfter(0);
      return accepted;
    });
    const done = generate();
    await vi.waitFor(() => expect(app.disk.hasStopped).toBe(true));
    app.stream.emit('completed', 40, { result: url });
    expect((await done).outputs[0]?.url).toBe(url);

    // The other way round: if the disk fails before the request, nothing may be sent, as no job
    // could be kept to find the result by. The count stays at the one request from above.
    app.disk.stopAfter(0);
    await expect(generate()).rejects.toThrow('The disk');
    expect(app.server.to(ART)).toHaveLength(1);
  });
});

describe('a request whose answer is lost', () => {
  /** As the history of the project lists it. */
  const listed = (id: number, prompt: string, more: object = {}) => ({
    id,
    categoryCode: 'IMAGE_GENERATION',
    role: 'assistant',
    workChannelId: 5,
    status: 'pending',
    createdAt: '2026-06-18T12:00:00Z',
    content: { prompt },
    ...more,
  });
  // An earlier generation with the very same words. It is listed before the request is sent, and
  // that is how it is told from the new message: a number that was there before can't be the
  // request's own.
  const before = listed(39, 'a hero', { status: 'completed' });
  const lost = () => fail({ networkCode: 'ERR_CONNECTION_RESET' });
  // In all of these the service may have taken the request although no usable reply came. None of
  // them may be treated as a plain failure before the history of the project has been looked at.
  const answers: [string, () => unknown][] = [
    ['half of it came', () => '{"workChannelId": 5, "work'],
    ['a gateway gave up', () => 504],
    ['the service restarted behind its gateway', () => 503],
    ['the service broke off after it had begun', () => 500],
    [
      'it came for an account that had gone',
      () => {
        throw new AccountChanged();
      },
    ],
    ['the connection broke', lost],
  ];

  beforeEach(() => void vi.useFakeTimers());

  /** Sends a request that the service takes as these messages. */
  async function lose(answer: () => unknown, ...taken: object[]) {
    let items = [before];
    app.server.on('GET', PROJECT_HISTORY, () => ({ items }));
    app.server.on('POST', ART, () => {
      items = [...taken, before] as typeof items;
      return answer();
    });
    const done = generate();
    await vi.advanceTimersByTimeAsync(60_000);
    // The promise is wrapped in an object on purpose. An async function that returns a promise
    // waits for it, so `await lose(...)` would otherwise last until the generation itself ends.
    return { done };
  }

  it.each(answers)('is followed all the same: %s', async (_what, answer) => {
    // The words decide which new message it is: 41 is newer but asks for something else. The
    // service lists the prompt with a CRLF at its end, which has to be ignored in the comparison.
    const { done } = await lose(answer, listed(41, 'another'), listed(40, 'a hero\r\n'));
    expect(await latestJob()).toMatchObject({ status: 'running', result: { requestMessageId: 40 } });
    app.stream.emit('completed', 40, { result: url });
    expect((await done).outputs[0]?.url).toBe(url);
    // The request must not be sent again to get an answer, because the first one is already being
    // worked on and would be paid for twice.
    expect(app.server.to(ART)).toHaveLength(1);
  });

  it.each([
    ['failed to', () => 500],
    [
      'took too long to',
      () => {
        throw new ApiError('TIMEOUT', 0, null, 'TIMEOUT');
      },
    ],
  ])('is found, though the service %s list anything before it', async (_what, answer) => {
    // The list from before the request can't be had, so there is nothing to compare with later. A
    // 500 or a timeout of this look doesn't hold the request up, and the single message with the
    // same words is still recognised afterwards.
    app.server.on('GET', PROJECT_HISTORY, answer);
    app.server.on('POST', ART, () => {
      app.server.on('GET', PROJECT_HISTORY, () => ({ items: [listed(40, 'a hero')] }));
      return lost();
    });
    void generate();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await latestJob()).toMatchObject({ status: 'running', result: { requestMessageId: 40 } });
  });

  it.each([
    ['can not be reached', lost],
    ['is down for maintenance', () => 503],
  ])('is never sent while the service %s', async (_what, answer) => {
    // These two differ from a list that merely fails: here the service as a whole is out of reach,
    // and a request would probably be lost as well. It stops before sending, and the job fails
    // instead of staying open.
    app.server.on('GET', PROJECT_HISTORY, answer);
    await expect(generate()).rejects.toMatchObject({ name: 'ApiError' });
    expect(app.server.to(ART)).toEqual([]);
    expect(await latestJob()).toMatchObject({ status: 'failed' });
  });

  it('is found by the next look where the reply names no message', async () => {
    const { done } = await lose(() => ({ workChannelId: 5 }));
    app.stream.emit('completed', 40, { result: url });
    await expect(done).rejects.toThrow(GenerationResultUnconfirmed);
    // The same message is listed twice. It has to count as one candidate, or it would look like
    // two requests with the same words and the job would stay open.
    const items = [listed(40, 'a hero'), listed(40, 'a hero'), before];
    app.server.on('GET', PROJECT_HISTORY, () => ({ items }));
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });
    expect(app.results()).toHaveLength(1);
  });

  it('is followed as soon as the history tells which message it is, where the reply names none', async () => {
    // The reply gives the channel but no number, and the history of the project supplies the
    // number 40. The event below can then be matched like any other.
    const { done } = await lose(() => ({ workChannelId: 5 }), listed(40, 'a hero'));
    app.stream.emit('completed', 40, { result: url });
    expect((await done).historyEntry).toMatchObject({ id: 'msg_40', outputs: [{ url }] });
  });

  it('is found while people wait where the reply names no message, and the stream tells nothing', async () => {
    const { done } = await lose(() => ({ workChannelId: 5 }), listed(40, 'a hero'));
    // No event is sent in this test. Once the number is known from the project, the result has to
    // be found in the history of the channel by the looks made during the silence.
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await vi.advanceTimersByTimeAsync(60_000);
    expect((await done).historyEntry).toMatchObject({ id: 'msg_40', outputs: [{ url }] });
  });

  it('is no failure while it may have arrived, and is looked for as long as it may take', async () => {
    // This service lists work once it has ended.
    await expect((await lose(lost)).done).rejects.toMatchObject({ name: 'GenerationUnanswered' });
    // A look that finds nothing changes nothing, since this service may list the work only after
    // it has ended.
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [listed(40, 'a hero', { status: 'completed' }), before] }));
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });

    await expect((await lose(lost)).done).rejects.toMatchObject({ name: 'GenerationUnanswered' });
    // A quarter of an hour is how long the work may take. After that one last successful look
    // decides whether searching goes on. The 503 doesn't count as that look, because it says
    // nothing about what is listed.
    await vi.advanceTimersByTimeAsync(15 * 60_000);
    app.server.on('GET', PROJECT_HISTORY, () => 503);
    await service.recoverPendingResults();
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [before] }));
    const looks = () => app.server.to(PROJECT_HISTORY).length;
    const asked = looks();
    await service.recoverPendingResults();
    await service.recoverPendingResults();
    // Of the two recoveries only one asks: its list arrives, holds nothing new, and ends the
    // search. The job stays unconfirmed even so, as nobody can say that the request wasn't carried
    // out.
    expect(looks() - asked).toBe(1);
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
  });

  it('has failed when the service says so and lists nothing of it', async () => {
    // A 500 alone isn't the end, as the cases above show. Together with a list that has nothing of
    // the request it is, and the caller gets the original error.
    await expect((await lose(() => 500)).done).rejects.toMatchObject({ status: 500 });
    expect(await latestJob()).toMatchObject({ status: 'failed' });
  });

  it('has failed when it can not have arrived, and is taken for no later one like it', async () => {
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [before] }));
    // Without a connection the request can't have arrived, so the job fails at once and isn't
    // searched for. If it stayed open, it would compete with the second request for message 40.
    app.server.on('POST', ART, () => fail({ networkCode: 'ERR_INTERNET_DISCONNECTED' }));
    await expect(generate()).rejects.toMatchObject({ name: 'ApiError' });
    expect(await latestJob()).toMatchObject({ status: 'failed' });
    await lose(lost, listed(40, 'a hero'));
    expect(await latestJob()).toMatchObject({ status: 'running', result: { requestMessageId: 40 } });
  });

  it('is told from another one like it, whether that has arrived or not', async () => {
    await expect((await lose(lost)).done).rejects.toThrow('No answer came');
    // Two jobs with the same words are now open to message 41. It was not listed when the first
    // one was looked for, and it goes to the second, which is waiting for it.
    const { done } = await lose(lost, listed(41, 'a hero'));
    app.stream.emit('completed', 41, { result: url });
    // The second job has to be saved before the recovery starts, so that 41 is known to be taken
    // and isn't given to the first job as well.
    await (await done).kept;
    await service.recoverPendingResults();
    const outcomes = async () => (await app.jobs()).map(({ status, result }) => [status, result?.requestMessageId]);
    // Newest first: the second request is on top with its message, and below it the first is still
    // without one.
    expect(await outcomes()).toEqual([
      ['succeeded', 41],
      ['result_unconfirmed', undefined],
    ]);

    // The first one is listed once it has ended.
    const both = [listed(41, 'a hero'), listed(40, 'a hero'), before];
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: both }));
    app.server.on('GET', HISTORY, () => ({ items: [message(41), message(40)] }));
    await service.recoverPendingResults();
    expect(await outcomes()).toEqual([
      ['succeeded', 41],
      ['succeeded', 40],
    ]);
  });

  it('is not taken for what another plugin makes of the same words', async () => {
    // Same words, same channel, but the key of another plugin. A message that names its plugin is
    // a candidate only for a job of that plugin, so this one is passed over and 40 is found later.
    const panel = listed(41, 'a hero', { pluginKey: 'CURATION_UI_GENERATOR' });
    const { done } = await lose(lost, panel);
    await expect(done).rejects.toThrow('No answer came');
    const own = listed(40, 'a hero', { pluginKey: 'ART_GENERATOR' });
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [panel, own, before] }));
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ result: { requestMessageId: 40 } });
  });

  it('finds its own message beside that of another one like it after a restart, in whatever order they are looked for', async () => {
    await expect((await lose(lost)).done).rejects.toThrow('No answer came');
    await expect((await lose(lost)).done).rejects.toThrow('No answer came');
    const list = (...ids: number[]) => {
      app.server.on('GET', PROJECT_HISTORY, () => ({ items: [...ids.map((id) => listed(id, 'a hero')), before] }));
      app.server.on('GET', HISTORY, () => ({ items: ids.map((id) => message(id)) }));
    };
    // First a single message is there for two equal jobs, then both. After the first round one job
    // has 40, and in the second round the other must get 41 and not 40 again.
    for (const ids of [[40], [41, 40]]) {
      list(...ids);
      await service.recoverPendingResults();
      // Jobs that still have no number drop out of the list here, so the comparison also fails if
      // two jobs hold the same one.
      const known = (await app.jobs()).flatMap(({ result }) => result?.requestMessageId ?? []);
      expect(known.sort()).toEqual(ids.toReversed());
    }
  });

  it('stays open while it could be one of several, or something else', async () => {
    // Either two messages have the right words, or the only new one has other words. A guess could
    // attach a stranger's result, so the job stays open in both cases. Each round needs a fresh
    // application, because the open job of the first would take part in the second.
    for (const taken of [[listed(41, 'a hero'), listed(40, 'a hero')], [listed(41, 'another')]]) {
      app = await startGenerationApp();
      service = new HttpMediaGenerationService(app.ports);
      const { done } = await lose(lost, ...taken);
      await expect(done).rejects.toMatchObject({ name: 'GenerationUnanswered' });
      expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
    }
  });

  it.each([
    ['the plugin works in another channel by now', 7, 'server'],
    ['the project has another side on the service by now', 8, 'local'],
  ])('is saved when %s', async (_what, remoteProjectId, origin) => {
    await expect((await lose(lost)).done).rejects.toThrow('No answer came');
    const pluginBindings = { 'image.artwork': { remoteWorkspaceId: 6 } };
    // The project changes between the request and its recovery. The job has to be looked up by
    // what was stored with it, channel 5 and the old project, and not by what the project says
    // now. If the project's side on the service is another one by now, the entry is kept as
    // `local`.
    await app.ports.projects.save({ ...app.project, remoteProjectId, pluginBindings });
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [listed(40, 'a hero'), before] }));
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await service.recoverPendingResults();
    expect(app.results()).toHaveLength(1);
    const entries = await app.ports.mediaHistory.listEntries(app.contextOf('image.artwork'));
    expect(entries).toMatchObject([{ id: 'msg_40', origin }]);
  });

  it('leaves the plugin free for another channel when the project has got another side on the service meanwhile', async () => {
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [before] }));
    app.server.on('POST', ART, async () => {
      // Channel 5 belongs to the old side of the project. When the reply arrives it must not be
      // bound to the project any more, or the next request would name a channel that the new side
      // doesn't have. The result is kept as a local entry.
      await app.ports.projects.save({ ...app.project, remoteProjectId: 8 });
      return accepted;
    });
    const done = generate();
    await vi.advanceTimersByTimeAsync(1000);
    app.stream.emit('completed', 40, { result: url });
    expect(await (await done).kept).toMatchObject({ isKept: true, entry: { origin: 'local' } });
    expect(app.project.pluginBindings).toEqual({});
  });

  it('is found by the next start when the application was killed before it', async () => {
    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [before] }));
    // The reply never comes, so the job on the disk is as it was when the request left. After the
    // restart it has no number and no error, and the words of the prompt are all there is to find
    // it by.
    app.server.on('POST', ART, () => new Promise(() => {}));
    void generate();
    await vi.waitFor(() => expect(app.server.to(ART)).toHaveLength(1));
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });

    app.server.on('GET', PROJECT_HISTORY, () => ({ items: [listed(40, 'a hero'), before] }));
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });
    expect(app.results()).toHaveLength(1);
  });
});

describe('a sprite sheet', () => {
  // A round of questions as the service sends it in an event. `interactionId` names the round, and
  // an answer has to repeat it.
  const questions = (interactionId: string) => ({
    type: 'curation_request',
    interactionId,
    expiresAt: '2026-06-18T12:10:00Z',
    questions: [{ questionId: 'q', question: 'Which way?', options: [], customInput: { id: 'own' } }],
  });
  const answers = [{ questionId: 'q', customInputId: 'own', text: 'left' }];

  it('asks in rounds, and stops on the service when people cancel', async () => {
    app.server.on('POST', SPRITE, () => accepted);
    const onSpriteCuration = vi.fn<NonNullable<MediaGenerateRequest['onSpriteCuration']>>();
    // The first round is answered. The second returns null, which means that people have
    // cancelled.
    onSpriteCuration.mockResolvedValueOnce(answers).mockResolvedValueOnce(null);
    const done = generate('sprite.sprite', { onSpriteCuration });
    await whenRunning();
    // An event without content is mere progress, and people must not be asked anything because of
    // it.
    app.stream.emit('streaming', 40);
    app.stream.emit('streaming', 40, questions('i1'));
    app.stream.emit('streaming', 40, questions('i2'));
    await expect(done).rejects.toMatchObject({ name: 'SpriteGenerationCancelled' });

    // The first request to this address starts the sprite sheet and is skipped here. The replies
    // to the two rounds follow.
    const [, first, second] = app.server.to(SPRITE).map(({ body }) => body as Record<string, unknown>);
    const ids = { workChannelId: 5, workChannelMessageId: 40 };
    const input = { type: 'curation_answers', answers };
    expect(first).toMatchObject({ action: 'continue', ...ids, interactionId: 'i1', input });
    expect(second).toMatchObject({ action: 'cancel', ...ids, interactionId: 'i2' });
    expect(second).not.toHaveProperty('input');
    // Each reply has its own `requestId`. Sending the same reply again keeps it, as a later test
    // checks, so a repetition can be told from a new reply.
    expect(first?.requestId).not.toBe(second?.requestId);
    expect(await latestJob()).toMatchObject({ status: 'canceled' });
    expect(await latestJob()).not.toHaveProperty('errorMessage');
  });

  it('goes on as the same message when a reply names none, and is found after a silence', async () => {
    // The reply to the answer gives only the channel. Message 40 has to stay in force then; if it
    // were cleared, the result in the history could no longer be matched.
    const replies: object[] = [accepted, { workChannelId: 5 }];
    app.server.on('POST', SPRITE, () => replies.shift());
    const done = generate('sprite.sprite', { onSpriteCuration: async () => answers });
    await whenRunning();
    app.stream.emit('streaming', 40, questions('i1'));
    await vi.waitFor(() => expect(app.server.to(SPRITE)).toHaveLength(2));
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    app.stream.reopen();
    expect((await done).outputs[0]?.url).toBe(url);
  });

  it('asks its questions also when no reply names its message', async () => {
    const listed = {
      id: 40,
      role: 'assistant',
      workChannelId: 5,
      status: 'pending',
      createdAt: '2026-06-18T12:00:00Z',
    };
    let items: object[] = [];
    app.server.on('GET', PROJECT_HISTORY, () => ({ items }));
    app.server.on('POST', SPRITE, () => {
      // The number is known only from the history of the project here. The question arrives under
      // 40 and has to be put to people once, also if it came before the number was known.
      items = [{ ...listed, categoryCode: 'IMAGE_GENERATION', content: { prompt: 'a hero' } }];
      return { workChannelId: 5 };
    });
    const onSpriteCuration = vi.fn(async () => answers);
    const done = generate('sprite.sprite', { onSpriteCuration });
    await whenRunning();
    app.stream.emit('streaming', 40, questions('i1'));
    await vi.waitFor(() => expect(app.server.to(SPRITE)).toHaveLength(2));
    app.stream.emit('completed', 40, { result: url });
    expect((await done).outputs[0]?.url).toBe(url);
    expect(onSpriteCuration).toHaveBeenCalledOnce();
  });

  it('sends the same answer until the service takes it, however long the connection is away', async () => {
    const away = Array.from({ length: 8 }, () => 503);
    // The start is accepted, then the answer gets 503 eight times and 409 at the ninth try. The
    // 409 means that the service already has it, so it ends the repetition like a success.
    const replies: (object | number)[] = [accepted, ...away, 409];
    app.server.on('POST', SPRITE, () => replies.shift());
    const done = generate('sprite.sprite', { onSpriteCuration: async () => answers });
    await whenRunning();
    vi.useFakeTimers();
    app.stream.emit('streaming', 40, questions('i1'));
    await vi.advanceTimersByTimeAsync(70_000);
    const sent = app.server.to(SPRITE).slice(1);
    expect(sent).toHaveLength(9);
    // All nine bodies are equal down to the `requestId`. With a new one each time, a try that did
    // arrive would look like a second answer.
    expect(new Set(sent.map(({ body }) => JSON.stringify(body))).size).toBe(1);
    // An earlier one has arrived, and the end came while nobody could hear of it.
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    app.stream.reopen();
    expect((await done).outputs[0]?.url).toBe(url);
  });

  it('takes no question for the end, and goes on in another message when the service does', async () => {
    const replies: (object | number)[] = [accepted, 503, 400];
    app.server.on('POST', SPRITE, () => replies.shift());
    // The message counts as completed although it holds a question. Its content has to be examined
    // before its status is taken for the end.
    const asked = message(40, { content: questions('i1') });
    app.server.on('GET', HISTORY, () => ({ items: [asked] }));
    // Lets the test decide when people answer: the promise of the first round is open until
    // `answer()` is called, which works only after the question has been asked.
    const answer = vi.fn<() => void>();
    const onSpriteCuration = vi
      .fn<NonNullable<MediaGenerateRequest['onSpriteCuration']>>()
      .mockImplementationOnce(() => new Promise((give) => answer.mockImplementation(() => give(answers))))
      .mockResolvedValueOnce(answers);
    const done = generate('sprite.sprite', { onSpriteCuration });
    await whenRunning();
    vi.useFakeTimers();
    // Nobody has heard the question: the history has it.
    app.stream.reopen();
    // Twenty minutes are more than the quarter of an hour after which a silent generation gives
    // up. That limit doesn't apply while people are being asked, and the looks of this time must
    // not put the same question again.
    await vi.advanceTimersByTimeAsync(20 * 60_000);
    expect(onSpriteCuration).toHaveBeenCalledTimes(1);
    answer();
    // Its second try is refused: the first has arrived.
    await vi.advanceTimersByTimeAsync(60_000);
    // The start, the try with 503 and the one with 400. A refusal after a try of unknown fate
    // means that the first has arrived, so the generation goes on.
    expect(app.server.to(SPRITE)).toHaveLength(3);
    expect(await latestJob()).toMatchObject({ status: 'running' });

    const slow = { ...accepted, workChannelMessageId: 43 };
    // The reply takes 35 seconds and names message 43. The answer must not be sent again while it
    // is awaited, hence the count of four.
    app.server.on('POST', SPRITE, () => new Promise((reply) => setTimeout(() => reply(slow), 35_000)));
    app.stream.emit('streaming', 40, questions('i2'));
    await vi.advanceTimersByTimeAsync(36_000);
    expect(app.server.to(SPRITE)).toHaveLength(4);
    // The generation has moved to message 43, and the reply to the question is settled. From here
    // on the end of 43 counts, also for the id of the history entry.
    expect((await latestJob())?.result).toMatchObject({ requestMessageId: 43, openReply: null });
    app.stream.emit('completed', 43, { result: url });
    expect((await done).historyEntry.id).toBe('msg_43');
  });

  it('asks no longer than the service waits', async () => {
    app.server.on('POST', SPRITE, () => accepted);
    const over = vi.fn();
    const done = generate('sprite.sprite', {
      // The promise never settles by itself. The signal is what takes the question away from
      // people when the service stops waiting.
      onSpriteCuration: (_request, signal) => new Promise(() => signal.addEventListener('abort', over)),
    });
    await whenRunning();
    app.stream.emit('streaming', 40, questions('i1'));
    // The open round is noted in the job while people are still thinking, so that a restart would
    // know of it.
    await vi.waitFor(async () =>
      expect((await latestJob())?.result).toMatchObject({ openReply: { interactionId: 'i1' } }),
    );
    app.stream.emit('timeout', 40, { error: 'Nobody answered in time.' });
    await expect(done).rejects.toThrow('Nobody answered in time.');
    expect(over).toHaveBeenCalledOnce();
    expect(app.server.to(SPRITE)).toHaveLength(1);
  });

  it('answers no questions of another request', async () => {
    app.server.on('POST', SPRITE, () => accepted);
    const onSpriteCuration = vi.fn();
    const done = generate('sprite.sprite', { onSpriteCuration });
    await whenRunning();
    // Message 41 isn't the request's own. Its question must not be shown, as the answer would go
    // to somebody else's work, and the own end can't be told any more.
    app.stream.emit('streaming', 41);
    app.stream.emit('streaming', 41, questions('i1'));
    await expect(done).rejects.toThrow(GenerationResultUnconfirmed);
    expect(onSpriteCuration).not.toHaveBeenCalled();
  });
});

describe('a work channel that was deleted elsewhere', () => {
  const channels = (at: number) => app.server.to(ART)[at]?.form?.fields.workChannelId;

  beforeEach(async () => {
    // Two plugins with a channel each and the same old entry, so that a change meant for one can
    // be seen not to touch the other.
    const pluginBindings = { 'image.artwork': { remoteWorkspaceId: 5 }, 'ui_icon.ui_panel': { remoteWorkspaceId: 6 } };
    await app.ports.projects.save({ ...app.project, pluginBindings });
    const inputs = { prompt: 'before', referenceCount: 0, dropdowns: {}, curation: {} };
    const entry = { id: 'msg_30', createdAt: '2026-06-18T12:00:00Z', origin: 'server', inputs, outputs: [] } as const;
    for (const pluginType of ['image.artwork', 'ui_icon.ui_panel']) {
      await app.ports.mediaHistory.archiveEntry(app.contextOf(pluginType), { ...entry, creditCost: 0, outputs: [] });
    }
    // A request that names its channel gets 404, one without gets the new channel 7. A 404 alone
    // doesn't say what was not found.
    app.server.on('POST', ART, ({ form }) =>
      form?.fields.workChannelId ? 404 : { workChannelId: 7, workChannelMessageId: 40 },
    );
  });

  it('makes room for another, and leaves its results to the project', async () => {
    // The history of channel 5 isn't found either, which confirms that the channel is gone. Only
    // then is the request sent again without a channel.
    app.server.on('GET', HISTORY, () => 404);
    const done = generate();
    await whenRunning();
    app.stream.emit('completed', 40, { result: url }, 7);
    await (await done).kept;
    expect([channels(0), channels(1), channels(2)]).toEqual(['5', undefined, undefined]);
    expect(app.project.pluginBindings).toMatchObject({
      'image.artwork': { remoteWorkspaceId: 7 },
      'ui_icon.ui_panel': { remoteWorkspaceId: 6 },
    });
    const origins = async (pluginType: string) =>
      (await app.ports.mediaHistory.listEntries(app.contextOf(pluginType))).map(({ id, origin }) => [id, origin]);
    // The old entry becomes `local`, since the service no longer has it and the project's copy is
    // the one that is left. The entry of the other plugin, in channel 6, stays as it was.
    expect(await origins('image.artwork')).toEqual([
      ['msg_40', 'server'],
      ['msg_30', 'local'],
    ]);
    expect(await origins('ui_icon.ui_panel')).toEqual([['msg_30', 'server']]);
  });

  it('is still there when its history is: something else was not found', async () => {
    // Here the history of channel 5 still answers, with an empty list. The channel exists, so the
    // refusal is passed on, nothing is sent again and the binding stays.
    await expect(generate()).rejects.toThrow('Refused 404');
    expect(app.server.to(ART)).toHaveLength(1);
    expect(app.project.pluginBindings['image.artwork']).toEqual({ remoteWorkspaceId: 5 });
  });
});

describe('the history', () => {
  const context = () => app.contextOf('image.artwork');

  it('lists every result of the plugin’s channel once', async () => {
    // Without a channel there is nothing to list, and the answer is null rather than an empty
    // list.
    expect(await service.listHistory(context())).toBeNull();
    await app.ports.projects.save({ ...app.project, pluginBindings: { 'image.artwork': { remoteWorkspaceId: 5 } } });
    // What has to be left out: the second 42, the message of a user, the failed one, the entry
    // without the expected fields, and those whose content holds no result. The last page points
    // back to cursor 9, which was used before. Reading has to end there, or it would go round for
    // ever.
    const pages = [
      { items: [message(42), message(41, { role: 'user' }), message(40, { status: 'failed' })], nextCursor: 9 },
      {
        items: [message(42), message(39, { content: { result: url, apng: 'https://x/a.APNG' } }), { odd: true }],
        nextCursor: 3,
      },
      { items: [message(38, { content: 'text' }), message(37, { content: {} }), message(36)], nextCursor: 9 },
    ];
    app.server.on('GET', HISTORY, () => pages.shift());
    const entries = (await service.listHistory(context())) ?? [];
    expect(entries.map(({ id }) => id)).toEqual(['msg_42', 'msg_39', 'msg_36']);
    expect(entries[1]?.outputs.map(({ name }) => name)).toEqual([
      expect.stringMatching(/^ART_GENERATOR_2026-06-1\d_\d\d-00-00_1\.png$/),
      expect.stringMatching(/^ART_GENERATOR_2026-06-1\d_\d\d-00-00_2\.apng$/),
    ]);
    const queries = app.server.to(HISTORY).map(({ path }) => path.split('?')[1]);
    expect(queries).toEqual(['', '&cursor=9', '&cursor=3'].map((cursor) => `sort_order=desc&limit=100${cursor}`));
  });

  it('is deleted only for its own account', async () => {
    app.server.on('DELETE', '/ai-workspace/plugins/history', () => ({}));
    await service.deleteHistory(context(), [40]);
    expect(app.server.requests.map(({ body }) => body)).toEqual([{ messageIds: [40] }]);
    app.signIn('bob');
    await expect(service.deleteHistory(context(), [41])).rejects.toThrow('unavailable for the current account');
  });
});

describe('after the application was killed', () => {
  /** Cuts the application off after some writes of a generation, and starts it again. */
  async function killAfter(changes: number): Promise<boolean> {
    app = await startGenerationApp();
    app.server.on('POST', ART, () => accepted);
    service = new HttpMediaGenerationService(app.ports);
    app.disk.stopAfter(changes);
    const done = generate();
    await vi.waitFor(async () => {
      const hasAsked = app.server.to(ART).length > 0;
      // Whichever comes first: the disk has stopped, or the request is out and its job is written
      // as running.
      expect(app.disk.hasStopped || (hasAsked && (await latestJob())?.status === 'running')).toBe(true);
    });
    const wasCutOff = app.disk.hasStopped;
    void done;
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    return wasCutOff;
  }

  it('says of every job whether its result is there', async () => {
    // Each round starts afresh and lets one more write through, until a run isn't cut off. That
    // way the application is killed once after each write of a generation.
    for (let changes = 0, wasCutOff = true; wasCutOff; changes += 1) {
      wasCutOff = await killAfter(changes);
      const hasAsked = app.server.to(ART).length > 0;
      const [job] = await app.jobs();
      // A request that was never sent has no result, and one whose ids were kept is asked for.
      if (!hasAsked) expect(job?.status ?? 'failed').toBe('failed');
      // In the run that wasn't cut off the ids are on the disk, so the job must be open and know
      // its message.
      if (!wasCutOff) expect(job).toMatchObject({ status: 'result_unconfirmed', result: { requestMessageId: 40 } });

      app.server.on('GET', HISTORY, () => ({ items: [message(41), message(40)] }));
      await service.recoverPendingResults();
      if (job?.status === 'result_unconfirmed') {
        expect(await latestJob()).toMatchObject({ status: 'succeeded', progress: 100, result: { url } });
      }
    }
  });

  it('has one file of a result, whatever was saved of it by then', async () => {
    for (let changes = 0, wasCutOff = true; wasCutOff; changes += 1) {
      app = await startGenerationApp();
      app.server.on('POST', ART, () => accepted).on('GET', HISTORY, () => ({ items: [message(40)] }));
      service = new HttpMediaGenerationService(app.ports);
      const done = generate();
      await whenRunning();
      // Writes are counted from here, after the job is running, so this loop cuts off the saving
      // of the result and not the request.
      app.disk.stopAfter(changes);
      app.stream.emit('completed', 40, { result: url });
      // `kept` settles also when the disk has stopped, so the loop can't hang here.
      await (await done).kept;
      wasCutOff = app.disk.hasStopped;
      app.restart();
      // The fake clock starts at the present time, because the age of what was left on the disk is
      // measured against it.
      vi.useFakeTimers({ now: Date.now() });
      // A lock that was left behind holds it up for seconds.
      const recovered = new HttpMediaGenerationService(app.ports).recoverPendingResults();
      await Promise.all([recovered, vi.advanceTimersByTimeAsync(10_000)]);
      vi.useRealTimers();
      expect(await latestJob()).toMatchObject({ status: 'succeeded' });
      // What had begun to arrive has no name yet.
      expect(app.results().filter((path) => !path.includes('/.'))).toHaveLength(1);
    }
  });

  it('saves a result that came meanwhile as it would have been saved then', async () => {
    await killAfter(Number.POSITIVE_INFINITY);
    app.server.on('GET', HISTORY, () => ({ items: [message(41), message(40)] }));
    const download = vi.spyOn(app.disk, 'downloadToFile');
    // The download fails for now, and is tried again.
    download.mockRejectedValueOnce(new Error('The download has stopped.'));
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded' });
    expect(app.results()).toEqual([expect.stringMatching(/ART_GENERATOR_.*\.png$/)]);
    expect(await app.ports.mediaHistory.listEntries(app.contextOf('image.artwork'))).toMatchObject([{ id: 'msg_40' }]);
  });

  it('saves what the disk has refused after a while, or when the project is opened', async () => {
    await killAfter(Number.POSITIVE_INFINITY);
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    const refuse = (code: string) => Object.assign(new Error(`No. (${code})`), { code });
    const download = vi.spyOn(app.disk, 'downloadToFile').mockRejectedValue(refuse('ENOSPC'));
    // The full disk is met at the first look. The second follows at once and must not download
    // again, so the count stays at one.
    await service.recoverPendingResults();
    await service.recoverPendingResults();
    expect(download).toHaveBeenCalledTimes(1);
    // Naming the project skips that pause, since people who open it expect its results now.
    await service.recoverPendingResults(app.project.id);
    expect(download).toHaveBeenCalledTimes(2);
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed', errorMessage: 'No. (ENOSPC)' });
    // Two minutes later the pause is over. This time the file itself is refused, and when the
    // tries within the minute are used up the job counts as succeeded with the reason noted, as
    // the result exists and only its file could not be saved.
    vi.useFakeTimers({ now: Date.now() + 2 * 60_000 });
    download.mockRejectedValue(refuse('REFUSED'));
    await Promise.all([service.recoverPendingResults(), vi.advanceTimersByTimeAsync(60_000)]);
    expect(await latestJob()).toMatchObject({ status: 'succeeded', errorMessage: 'No. (REFUSED)' });
  });

  it('saves a file that comes later than the news of it', async () => {
    await killAfter(Number.POSITIVE_INFINITY);
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    const notThere = Object.assign(new Error('Download failed (404)'), { code: 'REFUSED' });
    // A single 404 can mean that the file isn't there yet. It is tried again within the same
    // recovery and leaves no error in the job.
    vi.spyOn(app.disk, 'downloadToFile').mockRejectedValueOnce(notThere);
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', errorMessage: undefined });
    expect(app.results()).toEqual([expect.stringMatching(/ART_GENERATOR_.*\.png$/)]);
  });

  it('asks for a result once more at each look, as the account that it belongs to', async () => {
    await killAfter(Number.POSITIVE_INFINITY);
    app.server.on('GET', HISTORY, () => ({ items: [message(40, { status: 'pending' })] }));
    app.signIn('bob');
    await service.recoverPendingResults();
    expect(app.server.to(HISTORY)).toEqual([]);
    app.signIn('ann');
    // Two looks at the same time have to share one request. If each worked for itself, both could
    // save the same result.
    await Promise.all([service.recoverPendingResults(), service.recoverPendingResults()]);
    expect(app.server.to(HISTORY)).toHaveLength(1);
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });

    app.server.on('GET', HISTORY, () => ({ items: [message(40, { status: 'failed' })] }));
    const job = (await latestJob())!;
    // False means that no result was found. The job is closed as failed by this look, so the
    // recovery after it asks nothing more and the count stays at two.
    expect(await service.recheckResult(job)).toBe(false);
    expect(await latestJob()).toMatchObject({ status: 'failed' });
    await service.recoverPendingResults();
    expect(app.server.to(HISTORY)).toHaveLength(2);
  });

  it.each([
    { what: 'gives up a sprite sheet whose question', answers: null, action: 'cancel', status: 'canceled' },
    {
      what: 'brings the answer to a sprite sheet that',
      action: 'continue',
      status: 'result_unconfirmed',
      answers: [{ questionId: 'q', customInputId: 'own', text: 'left' }],
    },
  ])('$what the service still waits for', async ({ answers, action, status }) => {
    // The start is accepted and each later reply stays out. A given answer is therefore on its way
    // when the application ends, and the service may or may not have it.
    const replies = [accepted];
    app.server.on('POST', SPRITE, () => replies.shift() ?? new Promise(() => {}));
    void generate('sprite.sprite', { onSpriteCuration: async () => answers ?? new Promise(() => {}) });
    await whenRunning();
    const questions = [{ questionId: 'q', question: 'Which way?', options: [], customInput: { id: 'own' } }];
    app.stream.emit('streaming', 40, { type: 'curation_request', interactionId: 'i1', expiresAt: '', questions });
    // While people are still thinking, the job already holds a `cancel`, and once they answer a
    // `continue`. Whichever is there at a restart is sent: nobody is left to answer an open
    // question, but an answer that was given isn't lost.
    await vi.waitFor(async () => expect((await latestJob())?.result).toMatchObject({ openReply: { action } }));
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    app.server.on('POST', SPRITE, () => accepted);
    app.server.on('GET', HISTORY, () => ({ items: [message(40, { status: 'pending' })] }));
    await service.recoverPendingResults();
    const sent = { action, workChannelId: 5, workChannelMessageId: 40, interactionId: 'i1' };
    expect(app.server.to(SPRITE).at(-1)?.body).toMatchObject(answers ? { ...sent, input: { answers } } : sent);
    expect(await latestJob()).toMatchObject({ status });
  });

  it('gives up a second question that came when the application was gone, and never one that was answered', async () => {
    const asked = (interactionId: string) => {
      const questions = [{ questionId: 'q', question: 'Which way?', options: [], customInput: { id: 'own' } }];
      return { type: 'curation_request', interactionId, expiresAt: '', questions };
    };
    const listed = (interactionId: string) => message(40, { content: { prompt: 'a hero', ...asked(interactionId) } });
    app.server.on('POST', SPRITE, () => accepted);
    void generate('sprite.sprite', { onSpriteCuration: async () => [] });
    await whenRunning();
    app.stream.emit('streaming', 40, asked('i1'));
    // The round is settled, and its id is kept under `answered`. Without it the old question,
    // which the history still shows, would look like a new one after a restart.
    await vi.waitFor(async () =>
      expect((await latestJob())?.result).toMatchObject({ openReply: null, answered: ['i1'] }),
    );
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    app.server.on('GET', HISTORY, () => ({ items: [listed('i1')] }));
    // The history shows `i1` again. As it was answered, nothing is sent, and the count stays at
    // the start and the one answer.
    await service.recoverPendingResults();
    expect(app.server.to(SPRITE)).toHaveLength(2);
    // A round that isn't among the answered ones came while the application was gone. Nobody can
    // be asked about it now, so it is cancelled on the service.
    app.server.on('GET', HISTORY, () => ({ items: [listed('i2'), listed('i1')] }));
    await service.recoverPendingResults();
    expect(app.server.to(SPRITE).at(-1)?.body).toMatchObject({ action: 'cancel', interactionId: 'i2' });
    expect(await latestJob()).toMatchObject({ status: 'canceled' });
  });

  it('finds a sprite sheet that goes on in another message, though the reply to the answer was lost', async () => {
    app.server.on('POST', SPRITE, () => accepted);
    void generate('sprite.sprite', { onSpriteCuration: async () => [] });
    await whenRunning();
    const questions = [{ questionId: 'q', question: 'Which way?', options: [], customInput: { id: 'own' } }];
    const asked = { type: 'curation_request', interactionId: 'i1', expiresAt: '', questions };
    app.server.on('POST', SPRITE, () => new Promise(() => {}));
    app.stream.emit('streaming', 40, asked);
    await vi.waitFor(() => expect(app.server.to(SPRITE)).toHaveLength(2));
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    // The stored answer is sent again after the restart and refused, which means that the first
    // sending had arrived. The work may then go on under another number than 40.
    app.server.on('POST', SPRITE, () => 400);
    const listed = { categoryCode: 'IMAGE_GENERATION', role: 'assistant', workChannelId: 5, status: 'completed' };
    // Message 40 still shows its question, and the result is under 43. The project lists that
    // number as the text '43', which has to be matched with the number 43 of the channel.
    app.server
      .on('GET', HISTORY, () => ({ items: [message(43), message(40, { content: asked })] }))
      .on('GET', PROJECT_HISTORY, () => ({
        items: [{ ...listed, id: '43', createdAt: '2026-06-18T12:00:00Z', content: { prompt: 'a hero' } }],
      }));
    await service.recoverPendingResults();
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });
  });

  it('knows a sprite sheet by the message of its question where no reply has named one', async () => {
    const listed = { categoryCode: 'IMAGE_GENERATION', role: 'assistant', workChannelId: 5, status: 'completed' };
    const hero = { ...listed, createdAt: '2026-06-18T12:00:00Z', content: { prompt: 'a hero' } };
    let items: object[] = [];
    app.server.on('GET', PROJECT_HISTORY, () => ({ items }));
    app.server.on('POST', SPRITE, () => {
      items = [{ ...hero, id: 40 }];
      return { workChannelId: 5 };
    });
    void generate('sprite.sprite', { onSpriteCuration: async () => [] });
    await whenRunning();
    const questions = [{ questionId: 'q', question: 'Which way?', options: [], customInput: { id: 'own' } }];
    app.stream.emit('streaming', 40, { type: 'curation_request', interactionId: 'i1', expiresAt: '', questions });
    // The question came under message 40 and was answered, so the number is certain although no
    // reply has named it.
    await vi.waitFor(async () => expect((await latestJob())?.result).toMatchObject({ answered: ['i1'] }));
    app.restart();
    service = new HttpMediaGenerationService(app.ports);
    // Another program has asked for the same.
    items = [{ ...hero, id: 41 }, ...items];
    app.server.on('GET', HISTORY, () => ({ items: [message(40)] }));
    // By the words alone, 40 and 41 could both be meant, and the job would have to stay open. The
    // number known from the question decides it.
    await service.recoverPendingResults();
    expect(await latestJob()).toMatchObject({ status: 'succeeded', result: { url } });
  });

  it('drops an answer that comes for another account', async () => {
    await killAfter(Number.POSITIVE_INFINITY);
    app.server.on('GET', HISTORY, () => {
      // The account changes while the history is being read. The account has to be compared again
      // after the answer: the result belongs to `ann`, and the job stays open until she looks
      // again.
      app.signIn('bob');
      return { items: [message(40)] };
    });
    expect(await service.recheckResult((await latestJob())!)).toBe(false);
    expect(await latestJob()).toMatchObject({ status: 'result_unconfirmed' });
  });
});
