import { z } from 'zod';
import { type PaymentFile, SentPayment } from '../account/billing/paymentJournal';
import type { ScopedFileSystem } from '../core/ports/scopedFileSystem';
import { AtomicJsonStore } from '../projects/model/files/atomicJsonStore';
import { userDataPath } from '../projects/model/files/userDataFiles';

const PaymentJournalFile = z.object({ schemaVersion: z.literal(1), payments: z.array(SentPayment) });

export function createPaymentFile(fs: ScopedFileSystem): PaymentFile {
  const files = new AtomicJsonStore(fs);
  const path = () => userDataPath(fs, 'quorvel.payments.json');
  return {
    load: async () => (await files.load(await path(), PaymentJournalFile))?.payments ?? null,
    save: async (payments) => files.save(await path(), { schemaVersion: 1, payments }),
  };
}
