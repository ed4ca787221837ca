import type { CheckedPage } from './checkedPage';
import { demand, type SelfCheck } from './selfCheck';

/** What the stand-in service tells about itself. */
interface Fixture {
  fixture: string;
  /** The value that the refresh cookie gets while the application starts its session. */
  rotatedRefreshToken: string;
  accounts: { email: string; password: string; nickname: string }[];
}

/** Checks that need the stand-in service get page and service from one loopback address, which a package refuses. */
export function demandLoopback({ productUrl }: SelfCheck, complaint: string): void {
  const { protocol, hostname } = new URL(productUrl);
  demand(protocol === 'http:' && ['localhost', '127.0.0.1'].includes(hostname), complaint);
}

export async function readFixture(page: CheckedPage, complaint: string): Promise<Fixture> {
  const fixture = (await page.ask('getJson', '/external-api/__fixture')) as Fixture;
  demand(fixture.fixture === 'quorvel-next-smoke-v1', complaint);
  return fixture;
}

export const signIn = (page: CheckedPage, { email, password }: Fixture['accounts'][number]): Promise<boolean> =>
  page.ask('post', '/external-api/auth/login', { email, password });

export const signOut = (page: CheckedPage): Promise<boolean> => page.ask('post', '/external-api/auth/logout');
