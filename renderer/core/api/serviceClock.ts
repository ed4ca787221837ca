/** How far the clock of the service is ahead of this computer's, which people may have set wrong by days. */
let aheadMs = 0;

/** Takes the date that a reply was sent with. */
export function readServiceClock(date: string | undefined): void {
  const time = Date.parse(date ?? '');
  if (!Number.isNaN(time)) aheadMs = time - Date.now();
}

/** The time at the service, or up to some seconds before: whatever it does from now on, it does later than this. */
export const serviceNow = (): number => Date.now() + aheadMs;

/** For new results: later than all that the service has made, also where this computer's clock is behind. */
export const newestTime = (): string => new Date(Math.max(Date.now(), serviceNow())).toISOString();
