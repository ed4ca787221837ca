/*
 * Records the events sent to a page, so that tests can pick them by kind or wait for them. Each
 * `send` stores its event first and then wakes the waiting `until` calls, whose conditions
 * therefore already see it.
 */
import type { CodeTerminalEvent } from '../../../shared/bridge';
import { TestPage } from '../../api/testing/testPage';

type EventOf<Kind> = Extract<CodeTerminalEvent, { kind: Kind }>;

/** A page for tests that follows terminals. */
export class TestTerminalPage extends TestPage {
  readonly events: CodeTerminalEvent[] = [];
  private onEvent = new Set<() => void>();

  override send(_channel: string, payload: unknown): void {
    if (this.isDestroyed()) return;
    this.events.push(payload as CodeTerminalEvent);
    // A copy, since a listener removes itself from the set once its condition holds.
    for (const listener of [...this.onEvent]) listener();
  }

  all<Kind extends CodeTerminalEvent['kind']>(kind: Kind): EventOf<Kind>[] {
    return this.events.filter((event): event is EventOf<Kind> => event.kind === kind);
  }

  /** What a pseudo-terminal has sent so far. */
  get output(): string {
    return this.all('ptyData')
      .map(({ data }) => data)
      .join('');
  }

  /** Asked again at every event. */
  until(condition: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const check = () => {
        if (!condition()) return;
        this.onEvent.delete(check);
        resolve();
      };
      this.onEvent.add(check);
      // The condition may hold already, and no further event might come to trigger the check.
      check();
    });
  }
}
