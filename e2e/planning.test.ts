import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application, savedFiles, waitFor } from './application';
import { itOnce } from './itOnce';

// One conversation, from the first prompt of a new project on.
let app: Application;
let folder: string;
let address: string;

beforeAll(async () => {
  app = await Application.launch();
  ({ folder } = await app.createProject());
  await button('Game planning').click();
  await composer().waitFor();
  address = app.page.url();
});
afterAll(() => app?.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first();
const composer = () => app.page.getByRole('textbox', { name: 'Describe your game' });
const said = (text: string) => app.page.locator('.quorvel-said').filter({ hasText: text });
const documents = () => app.page.getByRole('complementary', { name: 'Planning documents' });
const plans = () => savedFiles(join(folder, 'game-design'));

async function openAgain(): Promise<void> {
  await app.start();
  await app.visit(address);
}

async function say(text: string): Promise<void> {
  await composer().fill(text);
  await button('Send').click();
}

/** The conversation as the project keeps it; nothing while the file is just being replaced. */
function keptChat(): string {
  const file = join(folder, '.quorvel/plugins/planning.game_planning/chat.json');
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

/** What the page has sent to the agent. */
const posts = async () => (await app.control.requests('POST /agent/plan')).map(({ body }) => JSON.parse(body ?? '{}'));

it('asks two questions, and takes their answers after a restart', async () => {
  const { page, control } = app;
  await control.planTurn({ agent: 'plan', workChannelId: 5, messageId: 40 });
  await say('Hauling cargo between drifting sky islands');
  await button('Continue').waitFor();
  const questions = () => app.page.locator('.quorvel-question');
  expect(await questions().count()).toBe(2);

  // The service now lists the conversation; it stays the one that is open.
  await button('History').click();
  // A difficult service counts what it has said on the way.
  await page
    .getByRole('complementary', { name: 'Conversation History' })
    .getByText(/^[23] messages$/)
    .waitFor();
  expect(await questions().count()).toBe(2);

  const kept = await waitFor(() => (keptChat().includes('"curation"') ? keptChat() : null), 'the saved questions');
  const { interactionId } = JSON.parse(kept).sessions[0].conversationEvents.flatMap(
    ({ message }: { message: { park?: { interactionId: string } } }) => message.park ?? [],
  )[0];
  await app.quit();
  await openAgain();
  await button('Continue').waitFor();
  for (const question of await questions().all()) await question.getByRole('button').first().click();
  await button('Continue').click();
  await said('The first draft of Skyforge is ready').waitFor();

  const [start, answer] = await posts();
  expect(start).toMatchObject({ action: 'start', userInput: { content: [{ type: 'text' }] } });
  expect(answer).toMatchObject({ action: 'continue', workChannelId: 5, workChannelMessageId: 40, interactionId });
  await waitFor(() => plans().length === 1, 'the first document in the project');
  expect(await documents().isVisible()).toBe(true);
});

it('ends a turn whose end came before the reply to its request', async () => {
  await app.control.planTurn({ agent: 'plan', eventsFirst: true, says: { text: 'That was quick.' } });
  await say('Say something');
  await said('That was quick.').waitFor();
  await composer().fill('x');
  await waitFor(() => button('Send').isEnabled(), 'the end of the turn');
  await composer().fill('');
});

itOnce('sends a file that another program saves again before the message goes', async () => {
  const notes = join(app.folder, 'notes.md');
  writeFileSync(notes, 'Islands');
  await app.pickFiles('main input[type=file]', [notes]);
  await app.page.getByRole('button', { name: 'Remove notes.md' }).waitFor();
  // Nobody is as quick as a test.
  await app.page.waitForTimeout(1000);
  writeFileSync(notes, 'Islands and whales');
  await app.control.planTurn({ agent: 'plan', says: { text: 'I have read them.' } });
  await say('Read my notes');
  await said('I have read them.').waitFor();
});

it('opens a document that is being written, and keeps each version once', async () => {
  const { control } = app;
  await button('Game planning documents').click();
  await waitFor(async () => !(await documents().isVisible()), 'the closed panel');
  const markdown = '# Skyforge\n\nIslands drift by the hour.';
  const gdd = { documentId: 57, name: 'GDD.md', version: 2, markdown };
  await control.planTurn({ agent: 'plan', holdAfter: 4, says: { text: 'Changed.', documents: [gdd] } });
  await say('Let the islands drift');
  await documents().getByRole('button', { name: 'GDD.md', exact: true }).waitFor();
  expect(plans()).not.toContain('GDD__3537_v2.md');
  await control.release();
  await said('Changed.').waitFor();
  await waitFor(() => plans().includes('GDD__3537_v2.md'), 'the version in the project');
  expect(readFileSync(join(folder, 'game-design/GDD__3537_v2.md'), 'utf8')).toBe(markdown);

  const download = async () => {
    await button('Download document').click();
    await app.page.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
    await app.page.getByRole('dialog').waitFor({ state: 'detached' });
  };
  await download();
  expect(plans().filter((name) => name.startsWith('GDD'))).toEqual(['GDD__3537_v2.md']);
});

itOnce('copies the form of a text without the colours of the screen', async () => {
  const copied = await app.page.evaluate(() => {
    getSelection()!.selectAllChildren(document.querySelector('.quorvel-document')!);
    return new Promise<string>((resolve) => {
      addEventListener('copy', (event) => resolve(event.clipboardData!.getData('text/html')), { once: true });
      document.execCommand('copy');
    });
  });
  expect(copied).toContain('<h1>Skyforge</h1>');
  expect(copied).not.toMatch(/style=|class=/);
});

it('shows a prompt once, with the answer that came while the application was dead', async () => {
  const { control } = app;
  await control.planTurn({ agent: 'plan', holdAfter: 3, says: { text: 'One two three four five six.' } });
  await say('Count to six');
  await said('One two three').waitFor();
  await waitFor(() => keptChat().includes('Count to six'), 'the saved prompt');
  await app.kill();
  await control.release();
  await openAgain();
  await said('One two three four five six.').waitFor();
  expect(await said('Count to six').count()).toBe(1);
  expect(await said('One two three').count()).toBe(1);
});

itOnce('takes back what was typed in steps, and leaves syllables whole', async () => {
  const { page } = app;
  await composer().focus();
  await page.keyboard.type('Sky islands');
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  expect(await composer().inputValue()).toBe('');
  const devtools = await page.context().newCDPSession(page);
  for (const composed of [
    ['ㅎ', '하', '한'],
    ['ㄱ', '그', '글'],
  ]) {
    for (const text of composed) {
      await devtools.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    }
    await devtools.send('Input.insertText', { text: composed.at(-1)! });
  }
  await page.keyboard.type('!');
  expect(await composer().inputValue()).toBe('한글!');
  await composer().fill('');
});

it('goes on after a reload where it was: with the turn under way, and with what was half written', async () => {
  const { control } = app;
  await control.planTurn({ agent: 'plan', holdAfter: 2, says: { text: 'Seven eight nine.' } });
  await say('Count on');
  await said('Seven eight').waitFor();
  await composer().fill('And then');
  await waitFor(
    async () => (await app.page.evaluate(() => JSON.stringify(localStorage))).includes('And then'),
    'the draft',
  );
  await app.page.reload();
  await said('Count on').waitFor();
  await control.release();
  await said('Seven eight nine.').waitFor();
  expect(await said('Count on').count()).toBe(1);
  expect(await composer().inputValue()).toBe('And then');
  await composer().fill('');
});

itOnce('stays at the end when the window becomes smaller', async () => {
  const { page } = app;
  const size = () => page.evaluate(() => ({ width: window.innerWidth, height: window.innerHeight }));
  const before = await size();
  const viewport = page.locator('.quorvel-chat-viewport');
  const rest = () => viewport.evaluate((element) => element.scrollHeight - element.clientHeight - element.scrollTop);
  await waitFor(async () => (await rest()) < 2, 'the end');
  const reach = () => viewport.evaluate((element) => element.scrollHeight - element.clientHeight);
  const earlier = await reach();
  await page.setViewportSize({ width: 960, height: 640 });
  await waitFor(async () => (await reach()) > earlier + 100, 'the smaller window');
  await waitFor(async () => (await rest()) < 2, 'the end');
  await page.setViewportSize(before);
});

itOnce('leaves people where they read while a document grows, and shows a complete one from its title', async () => {
  const { page, control } = app;
  const steps = Array.from({ length: 120 }, (_, step) => `Step ${step}`).join('\n\n');
  const text = page.locator('.quorvel-document');
  const place = () => text.evaluate(({ scrollTop }) => scrollTop);
  const rest = () => text.evaluate((element) => element.scrollHeight - element.clientHeight - element.scrollTop);
  const write = async (version: number) => {
    const document = { documentId: 58, name: 'Steps.md', version, markdown: `# Version ${version}\n\n${steps}` };
    await control.planTurn({
      agent: 'plan',
      holdAfter: 150,
      says: { text: `Steps ${version}.`, documents: [document] },
    });
    await say(`Write version ${version}`);
    await text.getByText('Step 60').waitFor();
    await waitFor(async () => (await place()) > 0 && (await rest()) < 2, 'the end of what is written');
  };
  const finish = async (version: number) => {
    await control.release();
    await said(`Steps ${version}.`).waitFor();
    await button('Rename document').and(page.locator(':enabled')).waitFor();
  };
  await write(1);
  await finish(1);
  expect(await place()).toBe(0);

  await write(2);
  await text.hover();
  const read = (await place()) - 6;
  await page.mouse.wheel(0, -6);
  await waitFor(async () => (await place()) === read, 'a small step back');
  await finish(2);
  expect(await place()).toBe(read);
  await page.getByLabel('Document version').click();
  await page.getByRole('option', { name: 'v1' }).click();
  await text.getByRole('heading', { name: 'Version 1' }).waitFor();
  expect(await place()).toBe(read);
});

itOnce('lets nobody type into the conversation while a small window shows a document over it', async () => {
  const { page, control } = app;
  const before = await page.evaluate(() => ({ width: window.innerWidth, height: window.innerHeight }));
  await page.setViewportSize({ width: 960, height: 640 });
  const panel = button('Game planning documents');
  if ((await panel.getAttribute('aria-pressed')) === 'false') await panel.click();
  await composer().waitFor({ state: 'hidden' });
  await panel.click();
  await composer().waitFor();

  // One that the agent begins waits until the next message is written.
  const document = { type: 'delta', delta_type: 'document', document_event: 'operation_started', operation_index: 0 };
  const events = [
    { data: { type: 'text_delta', text: 'Let me write.' } },
    { data: { ...document, name: 'Later.md' } },
    { status: 'completed', data: { text: 'Written down.' } },
  ];
  await control.planTurn({ agent: 'plan', holdAfter: 1, events });
  await say('Write it down');
  await said('Let me write.').waitFor();
  await composer().fill('And then');
  await control.release();
  await said('Written down.').waitFor();
  expect(await panel.getAttribute('aria-pressed')).toBe('false');
  await composer().fill('');
  await page.setViewportSize(before);
});

it('keeps what is read in its place while older messages come in', async () => {
  const { page, control } = app;
  const { accounts } = await control.fixture();
  const account = accounts.find(({ messages }) => messages.some(({ workChannelId }) => workChannelId === 5))!;
  const older = Array.from({ length: 150 }, (_, index) => ({
    id: 1000 + index,
    workChannelId: 5,
    turnId: 1000 + index,
    role: 'user',
    status: 'completed',
    createdAt: new Date(Date.UTC(2026, 0, 1, 0, index)).toISOString(),
    content: { text: `Older message ${index}. `.repeat(1 + (index % 9)) },
  }));
  const { email, messages } = account;
  await control.change({ accounts: [{ email, messages: [...older, ...messages] }] });
  await page.reload();
  await said('Seven eight nine.').waitFor();
  await said('Older message 149.').waitFor({ state: 'attached' });
  // The first page is there as soon as nothing stands in for its messages.
  await page.locator('.quorvel-messages > [aria-hidden]').waitFor({ state: 'detached' });
  const viewport = page.locator('.quorvel-chat-viewport');
  const reading = viewport.evaluate(async (viewport) => {
    const shown = document.getElementsByClassName('quorvel-from-user');
    viewport.scrollTo({ top: 0 });
    const before = shown.length;
    const { textContent: read } = shown[0]!;
    let place = shown[0]!.getBoundingClientRect().top;
    let furthest = 0;
    for (const end = Date.now() + 30_000; shown.length <= 150 && Date.now() < end; ) {
      await new Promise(requestAnimationFrame);
      const now = [...shown].find(({ textContent }) => textContent === read)!.getBoundingClientRect().top;
      furthest = Math.max(furthest, Math.abs(now - place));
      place = now;
    }
    return { before, after: shown.length, furthest };
  });
  // Somebody goes on turning the wheel: in such a frame the browser itself holds nothing in place.
  await viewport.hover();
  let isRead = false;
  void reading.finally(() => (isRead = true)).catch(() => {});
  while (!isRead) await page.mouse.wheel(0, -1);
  const { before, after, furthest } = await reading;
  expect(before).toBeLessThan(150);
  expect(after).toBeGreaterThan(150);
  expect(furthest).toBeLessThan(50);
});

itOnce('goes on after a restart in the conversation whose first answer was still to come', async () => {
  const { control } = app;
  await app.createProject('Driftwood');
  await button('Game planning').click();
  await composer().waitFor();
  address = app.page.url();
  await control.clearRequests();
  await control.planTurn({ agent: 'plan', holdAfter: 3, eventsFirst: true, says: { text: 'It begins at the shore.' } });
  await say('Where does it begin?');
  await control.waitForRequests('POST /agent/plan');
  await app.kill();
  await control.release();
  await openAgain();
  await said('It begins at the shore.').waitFor();
  await composer().fill('And then');
  await waitFor(
    async () => (await app.page.evaluate(() => JSON.stringify(localStorage))).includes('And then'),
    'the draft',
  );
  await app.quit();
  await openAgain();
  await said('It begins at the shore.').waitFor();
  expect(await composer().inputValue()).toBe('And then');
});
