import { ProjectRemoteAccessError } from '../model/remoteAccess';

/** Who is signed in now; the epoch grows whenever that changes. */
export type ReadSession = () => { accountId: string | null; sessionEpoch: number };

/** The sign-in as it was when an operation began. */
export class SessionSnapshot {
  readonly accountId: string | null;
  readonly sessionEpoch: number;

  constructor(private readonly read: ReadSession) {
    ({ accountId: this.accountId, sessionEpoch: this.sessionEpoch } = read());
  }

  isCurrent(): boolean {
    return this.read().sessionEpoch === this.sessionEpoch;
  }

  /** For what only the account that began it may go on with: gives that account, and throws once it has changed. */
  readonly assertActive = (): string => {
    if (this.accountId === null || !this.isCurrent()) throw new ProjectRemoteAccessError();
    return this.accountId;
  };
}
