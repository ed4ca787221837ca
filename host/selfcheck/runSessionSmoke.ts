import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { waitForRenderer } from './checkedPage';
import { demandLoopback, readFixture, signIn, signOut } from './fixture';
import { type ConnectionSmokeResult, runConnectionSmoke } from './runConnectionSmoke';
import { type ProjectSmokeResult, runProjectSmoke } from './runProjectSmoke';
import { demand, type SelfCheck } from './selfCheck';

export interface SessionSmokeResult {
  backend: 'local-fixture';
  project?: ProjectSmokeResult;
  connection?: ConnectionSmokeResult;
  accountSwitchAndExpiry: boolean;
  authenticatedLocalWorkspace: true;
  httpOnlyCookieRotation: true;
  logoutRouteProtection: true;
}

interface Cookie {
  name: string;
  value: string;
  httpOnly: boolean;
}

const WORKSPACE = '.quorvel-local-workspace';

/** Signing in and out against the stand-in service; an extended run also works with a project and changes accounts. */
export async function runSessionSmoke(
  check: SelfCheck,
  { extended }: { extended: boolean },
): Promise<SessionSmokeResult> {
  const { page, folder, productUrl } = check;
  demandLoopback(check, 'Session fixture smoke requires a local dev server.');
  const fixture = await readFixture(page, 'Expected local API fixture is unavailable.');
  const [first, second] = fixture.accounts;
  demand(first && second, 'Expected local API fixture is unavailable.');

  demand(await signIn(page, first), 'Fixture login failed');
  await page.visit('/projects');
  const hasHeading = () => page.ask('has', `${WORKSPACE} h1`);
  await waitForRenderer(page, hasHeading, 'Authenticated local workspace did not mount');
  await writeFile(join(folder, 'local-workspace.png'), await page.capture());

  const { cookies } = (await page.window.devtools('Network.getCookies', { urls: [productUrl] })) as {
    cookies: Cookie[];
  };
  const refresh = cookies.find(({ name }) => name === 'refresh_token');
  const rotated = refresh?.value === fixture.rotatedRefreshToken && refresh.httpOnly;
  demand(rotated, 'Shared cookie session did not persist the refreshed HttpOnly cookie.');
  const scriptCookies = await page.ask('cookies');
  demand(!scriptCookies.includes('refresh_token'), 'Refresh cookie leaked to the renderer.');

  const project = extended ? await runProjectSmoke(check) : undefined;

  const isAtSignIn = async () => new URL(page.window.url()).pathname === '/auth/login';
  await signOut(page);
  await page.visit('/projects');
  await waitForRenderer(page, isAtSignIn, 'Logged-out local route did not return to shared login.');

  if (extended) {
    await signIn(page, second);
    await page.visit('/projects');
    const names = async () => (await page.ask('read', 'body')).includes(second.nickname);
    const showsSecond = async () => (await page.ask('has', WORKSPACE)) && (await names());
    await waitForRenderer(page, showsSecond, 'Second account did not replace the original profile');

    await page.ask('post', '/external-api/__expire');
    await page.visit('/projects');
    const isShutOut = async () =>
      (await isAtSignIn()) && !(await page.ask('has', '.quorvel-project-list')) && !(await names());
    await waitForRenderer(page, isShutOut, 'Expired session retained privileged local workspace');
    await signOut(page);
  }
  const connection = extended ? await runConnectionSmoke(check) : undefined;
  return {
    backend: 'local-fixture',
    ...(project && { project }),
    ...(connection && { connection }),
    accountSwitchAndExpiry: extended,
    authenticatedLocalWorkspace: true,
    httpOnlyCookieRotation: true,
    logoutRouteProtection: true,
  };
}
