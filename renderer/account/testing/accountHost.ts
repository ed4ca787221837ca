import { onTestFinished, vi } from 'vitest';
import type { ApiProxyResponse } from '../../../shared/bridge';
import { SessionStore } from '../../core/sessionStore';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import type { Member, MemberSnapshot } from '../auth/member';

interface ServiceRequest {
  method: string;
  path: string;
  body?: unknown;
  requestId: string;
}

class Refusal {
  constructor(
    readonly status: number,
    readonly message: string,
  ) {}
}

/** The answer of a service that refuses a request. */
export const refusal = (status: number, message = 'Refused') => new Refusal(status, message);

type Answer = (request: ServiceRequest) => unknown;

const toReply = (answer: unknown): ApiProxyResponse =>
  answer instanceof Refusal
    ? { status: answer.status, statusText: '', bodyText: JSON.stringify({ message: answer.message }) }
    : { status: 200, statusText: 'OK', bodyText: JSON.stringify(answer ?? null) };

/**
 * A desktop host in front of a service. `routes` answers requests by method and path ("GET /members") with the body of
 * the reply or a `refusal`, `ops` the host's other operations; both can be changed while the test runs.
 */
export function installAccountHost(routes: Record<string, Answer>, ops: Record<string, () => unknown> = {}) {
  const cancelled = new Map<unknown, () => void>();
  const replies: Record<string, object> = {};
  const bridge = installFakeBridge(({ op, args }) => {
    if (op === 'cancel') return cancelled.get(args.requestId)?.();
    if (op !== 'request') return ops[op]?.();
    const request = args as unknown as ServiceRequest;
    const name = `${request.method} ${request.path.split('?', 1)[0]}`;
    const route = routes[name];
    const raw = replies[name];
    if (raw) return { statusText: '', bodyText: '', ...raw };
    const reply = (async () => toReply(route ? await route(request) : refusal(404, 'Not found')))();
    const cancellation = new Promise<ApiProxyResponse>((resolve) => {
      cancelled.set(request.requestId, () =>
        resolve({ status: 0, statusText: 'CANCELLED', bodyText: '', errorCode: 'CANCELLED' }),
      );
    });
    return Promise.race([reply, cancellation]);
  });
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => {
    opened.mockRestore();
    SessionStore.getState().setAccount(null);
  });

  return {
    routes,
    ops,
    /** What the host answers in place of the service, by method and path: for failures on the way. */
    replies,
    /** What was sent, as "METHOD /path?query", without the questions for locales. */
    requests: () =>
      bridge
        .argsOf('request')
        .map(({ method, path }) => `${method} ${path}`)
        .filter((request) => request !== 'GET /locales'),
    bodyOf: (request: string) =>
      bridge.argsOf('request').findLast(({ method, path }) => `${method} ${path}` === request)?.body,
    argsOf: bridge.argsOf,
    /** The pages that were opened in the system's browser. */
    openedPages: () => opened.mock.calls.map(([address]) => new URL(String(address))),
  };
}

export function memberSnapshot(member: Partial<Member> = {}): MemberSnapshot {
  return {
    member: {
      email: 'ana@example.com',
      nickname: 'Ana',
      hasEmailConfirmed: false,
      profileImageUrl: '',
      hasChangePassword: true,
      customerKey: 'cus_ana',
      ...member,
    },
    notificationSettings: { isEnableEmailNewLetterNotification: true, isEnableEmailNoticeNotification: false },
  };
}
