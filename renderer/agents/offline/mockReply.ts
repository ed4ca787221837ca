/** About as long as a quick answer takes. */
export const MOCK_AGENT_DELAY_MS = 550;

export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function mockMessageId(prefix: 'cc' | 'cm'): string {
  return `${prefix}_mock_${Date.now()}_${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;
}
