import { afterEach, expect, it } from 'vitest';
import { type PaymentFile, PaymentJournal, type SentPayment } from '../account/billing/paymentJournal';
import { keepDraft, keptDraft, sendDraft } from '../agents/composer/keptDrafts';
import { PlanTurnJournal } from '../agents/planning/state/planTurnJournal';
import { serviceNow } from '../core/api/serviceClock';
import { SessionStore } from '../core/sessionStore';
import { MockScopedFileSystem } from '../withoutHost/mockScopedFileSystem';

const { setAccount } = SessionStore.getState();
const ADDRESS = 'ana@example.com';

afterEach(() => {
  setAccount(null);
  localStorage.clear();
});

it('keeps what people wrote before they had a customer key', async () => {
  const draft = { attachments: [], codeReferences: [], externalUrls: [], text: 'A castle' };
  setAccount(ADDRESS);
  keepDraft('castle', draft);
  keepDraft('bridge', draft);
  window.dispatchEvent(new Event('pagehide'));

  setAccount('cus_ben', 'ben@example.com');
  expect(keptDraft('castle')).toBeNull();
  setAccount('cus_ana', ADDRESS);
  expect(keptDraft('castle')).toMatchObject(draft);
  await sendDraft('castle', null);
  setAccount(null);
  setAccount('cus_ana');
  expect([keptDraft('castle'), keptDraft('bridge')]).toMatchObject([null, draft]);
});

it('goes on with the payment and the turns that were open then', async () => {
  let stored: readonly SentPayment[] = [];
  const file: PaymentFile = {
    load: async () => [...stored],
    save: async (payments) => {
      stored = payments;
    },
  };
  const payment: SentPayment = {
    accountId: ADDRESS,
    sentAt: 1,
    earlierPayments: null,
    earlierCredits: null,
    selection: { kind: 'credit', productId: 1 },
  };
  const fs = new MockScopedFileSystem();
  const context = { projectId: 'prj_1', pluginType: 'planning.game_planning' };
  await new PaymentJournal(file).add(payment);
  await new PlanTurnJournal(fs).add({ accountId: ADDRESS, context, channelName: 'Sky', sentAt: serviceNow() });

  const payments = new PaymentJournal(file);
  const turns = new PlanTurnJournal(fs);
  setAccount('cus_ben', 'ben@example.com');
  expect([await payments.find('cus_ben'), await turns.list('cus_ben')]).toEqual([undefined, []]);
  setAccount('cus_ana', ADDRESS);
  expect(await payments.find('cus_ana')).toEqual(payment);
  expect(await turns.find('cus_ana', context)).toMatchObject({ context });
  await Promise.all([payments.remove('cus_ana'), turns.remove('cus_ana', context)]);
  expect(stored).toEqual([]);
  expect(await new PlanTurnJournal(fs).list('cus_ana')).toEqual([]);
});
