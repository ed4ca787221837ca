import { afterEach, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../core/testing/faultyFileSystem';
import { createPaymentFile } from './createPaymentFile';
import { CONFIRM_CREDIT, pack, paid, startBilling } from './testing/startBilling';

afterEach(() => {
  vi.useRealTimers();
});

/** The same files; the `n`-th operation on them fails, whatever it is. */
function failingAt(disk: FaultyFileSystem, n: number) {
  let operations = 0;
  const fs = new Proxy(disk, {
    get(target, name) {
      const operation = Reflect.get(target, name);
      if (typeof operation !== 'function') return operation;
      return async (...args: unknown[]) => {
        operations += 1;
        if (operations === n) throw Object.assign(new Error(`${String(name)} failed`), { code: 'EIO' });
        return operation.apply(target, args);
      };
    },
  });
  return { fs, isOver: () => operations < n };
}

it.each(['before', 'after'])(
  'lets nobody pay twice when the disk fails once %s the application is killed',
  async (when) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    for (let n = 1, isOver = false; !isOver; n += 1) {
      const { host, records, start, confirmations } = startBilling(paid('48400'));
      // The service is paid, and its reply never comes.
      host.routes[CONFIRM_CREDIT] = () => {
        records.credits += 5000;
        records.orders = [{ id: records.credits, amount: 48_400 }, ...records.orders];
        return new Promise(() => {});
      };
      const disk = new FaultyFileSystem();
      const faulty = failingAt(disk, n);
      const buy = async (billing: ReturnType<typeof start>) => {
        billing.dismissOutcome();
        void billing.checkout(pack).catch(() => {});
        await vi.advanceTimersByTimeAsync(1000);
      };
      await buy(start(createPaymentFile(when === 'before' ? faulty.fs : disk)));
      const restarted = start(createPaymentFile(when === 'after' ? faulty.fs : disk));
      await buy(restarted);
      if (confirmations().length === 0) await buy(restarted);
      expect([n, confirmations().length]).toEqual([n, 1]);
      isOver = faulty.isOver();
    }
  },
);
