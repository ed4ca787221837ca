import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ChatSessionsFile } from '../renderer/agents/sessions/chatEvents';
import { Application, keptRecord, savedFiles, waitFor } from './application';

// What people ask of the planning agent is answered and paid for once, whatever becomes of the screen and of the application.
let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first();
const payments = async () => (await app.control.fixture()).accounts[0]!.creditUse.length;

/** What the project keeps of the conversation. */
function keptTexts(folder: string): string[] {
  const file = join(folder, '.quorvel/plugins/planning.game_planning/chat.json');
  const events = keptRecord<ChatSessionsFile>(file)?.sessions.flatMap((session) => session.conversationEvents ?? []);
  return (events ?? []).flatMap((event) => (event.kind === 'message_recorded' ? event.message.text : []));
}

const ways = {
  'the screen is left': () => button('Home').click(),
  'the reply is lost': async () => {},
  'the application is closed': () => app.quit(),
  'the application is killed': () => app.kill(),
};

it.each(Object.entries(ways))('answers and saves once when %s', async (way, go) => {
  const { control } = app;
  const { folder } = await app.createProject(way);
  await button('Game planning').click();
  const address = app.page.url();
  const paid = await payments();
  await control.clearRequests();
  await control.planTurn({
    agent: 'plan',
    holdAfter: 3,
    loseReply: way === 'the reply is lost',
    says: { text: 'It ends well.', documents: [{ documentId: 57, name: 'GDD.md', markdown: '# Skyforge' }] },
  });
  await app.page.getByRole('textbox', { name: 'Describe your game' }).fill(`What if ${way}?`);
  await button('Send').click();
  await control.waitForRequests('POST /agent/plan');
  await go();
  await control.release();
  if (way.startsWith('the application')) await app.start();

  // Nobody has to open the conversation for it.
  await waitFor(() => keptTexts(folder).length === 2, 'the answer');
  expect(keptTexts(folder)).toEqual([`What if ${way}?`, 'It ends well.']);
  const documents = () => savedFiles(join(folder, 'game-design')).join();
  await waitFor(() => documents() === 'GDD__3537_v1.md', 'the document');
  expect(await payments()).toBe(paid + 1);
  expect(await control.requests('POST /agent/plan')).toHaveLength(1);

  await app.page.goto(address);
  const shown = app.page.locator('.quorvel-said');
  await waitFor(async () => (await shown.allInnerTexts()).join() === keptTexts(folder).join(), 'the conversation');
  expect(documents()).toBe('GDD__3537_v1.md');
});
