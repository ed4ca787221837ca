import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ChatSessionsFile } from '../renderer/agents/sessions/chatEvents';
import { Application, keptRecord, waitFor } from './application';

// What people ask of the code agent is answered and paid for once, whatever becomes of the screen and of the application.
let app: Application;
let chatFile: string;
let address: string;

beforeAll(async () => {
  app = await Application.launch();
  const { folder } = await app.createProject();
  chatFile = join(folder, '.quorvel/plugins/code.godot/chat.json');
  address = `${app.page.url().split('?')[0]}?category=code-editor&plugin=code.godot`;
  await app.visit(address);
});
afterAll(() => app?.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first();
const composer = () => app.page.getByRole('textbox', { name: 'Ask the code agent…' });
const payments = async () => (await app.control.fixture()).accounts[0]!.creditUse.length;

/** What the project keeps of the conversation. */
function keptTexts(): string[] {
  const events = keptRecord<ChatSessionsFile>(chatFile)?.sessions.flatMap(
    (session) => session.conversationEvents ?? [],
  );
  return (events ?? []).flatMap((event) => (event.kind === 'message_recorded' ? event.message.text : []));
}

async function ask(text: string): Promise<void> {
  await composer().fill(text);
  await button('Send').click();
}

const ways = {
  'the screen is left': () => button('Home').click(),
  'the reply is lost': async () => {},
  'the application is closed': () => app.quit(),
  'the application is killed': () => app.kill(),
};

it.each(Object.entries(ways))('answers once when %s', async (way, go) => {
  const { control } = app;
  const [said, paid] = [keptTexts(), await payments()];
  await control.clearRequests();
  await control.planTurn({ agent: 'code', holdAfter: 3, loseReply: way === 'the reply is lost' });
  await ask(`What if ${way}?`);
  await control.waitForRequests('POST /agent');
  await go();
  await control.release();
  if (way.startsWith('the application')) {
    await app.start();
    await app.visit(address);
  }
  const answer = await waitFor(() => keptTexts()[said.length + 1], 'the answer');
  expect(answer).toMatch(/^I'm not sure what to change\. .* or explain a selection\.$/);
  expect(keptTexts()).toEqual([...said, `What if ${way}?`, answer]);
  expect(await payments()).toBe(paid + 1);
  expect(await control.requests('POST /agent')).toHaveLength(1);

  if (way === 'the screen is left') await app.page.goBack();
  const shown = app.page.locator('.quorvel-messages');
  await shown.getByText(`What if ${way}?`).waitFor();
  await waitFor(async () => (await shown.getByText(answer).count()) === keptTexts().length / 2, 'every answer once');
});
