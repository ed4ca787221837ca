import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { ApiRoutes, memberRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import type { AuthSessionStore } from './authSessionStore';
import { MemberSnapshot } from './member';

/** Whoever signs out shouldn't wait for a service that hangs: without its cookies the session is gone from here anyway. */
const LOGOUT_LIMIT_MS = 3_000;
/** By then the logout request has left: the cookies can go, and a restart signs nobody in again. */
const COOKIES_NEEDED_MS = 500;

/** Asks the service whose session its cookies hold, and keeps the answer in the store. */
export class MemberSession {
  private snapshotLoad: Promise<MemberSnapshot | null> | null = null;
  /** The service has answered whether somebody is signed in: an empty store needs no further question. */
  private probed = false;

  constructor(
    private readonly api: ApiClient,
    private readonly store: AuthSessionStore,
    /** Deletes the session's cookies, where they aren't the browser's own. */
    private readonly clearCookies: () => Promise<void>,
  ) {}

  async ensureSnapshot(): Promise<MemberSnapshot | null> {
    const held = this.store.getSnapshot();
    if (held || this.probed) return held;
    this.snapshotLoad ??= this.fetchSnapshot().finally(() => {
      this.snapshotLoad = null;
    });
    return this.snapshotLoad;
  }

  async fetchSnapshot(signal?: AbortSignal): Promise<MemberSnapshot | null> {
    const generation = this.store.getGeneration();
    const isStale = () => this.store.getGeneration() !== generation;
    let snapshot: MemberSnapshot;
    try {
      snapshot = await sendApiRequest(this.api, memberRequests.member(), MemberSnapshot, { signal });
      signal?.throwIfAborted();
    } catch (error) {
      if (isStale()) return this.store.getSnapshot();
      if (!(error instanceof ApiError && error.status === 401)) throw error;
      this.probed = true;
      return null;
    }
    if (isStale()) return this.store.getSnapshot();
    this.probed = true;
    this.store.setSnapshot(snapshot);
    return snapshot;
  }

  /** The member of a session that the service has just opened. */
  async fetchSignedIn(signal?: AbortSignal): Promise<MemberSnapshot> {
    this.probed = false;
    const snapshot = await this.fetchSnapshot(signal);
    if (!snapshot) throw new Error('Sign-in succeeded but the session is unavailable.');
    return snapshot;
  }

  /** Asks again where nobody was signed in. */
  probeAgain(): Promise<MemberSnapshot | null> {
    this.probed = false;
    return this.ensureSnapshot();
  }

  /** Nobody is signed in, whatever the cookies say. */
  clear(): void {
    this.probed = true;
    this.store.clear();
  }

  /** Signs out at the service and here. False when somebody else signed in meanwhile: then the newer session stands. */
  async end(): Promise<boolean> {
    const accountChanges = this.store.getAccountChanges();
    const isReplaced = () => this.store.getAccountChanges() !== accountChanges && this.store.getSnapshot() !== null;
    const answered = this.api
      .post(ApiRoutes.auth.logout, {}, z.unknown(), { timeoutMs: LOGOUT_LIMIT_MS })
      .catch((error: unknown) => console.warn('Logout endpoint failed; clearing local session anyway.', error));
    await Promise.race([answered, new Promise((resolve) => setTimeout(resolve, COOKIES_NEEDED_MS))]);
    if (isReplaced()) return false;
    await this.clearCookies().catch(() => {});
    // A race: the late answer deletes cookies, and must not delete those of the next session.
    await answered;
    if (isReplaced()) return false;
    this.clear();
    return true;
  }

  /** To be called after a request of one account, before anything of its reply is kept. */
  assertCurrentAccount(accountChanges: number): void {
    if (this.store.getAccountChanges() !== accountChanges) {
      throw new Error('Account changed while the request was pending.');
    }
  }
}
