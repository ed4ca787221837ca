import { isSameMember, type MemberSnapshot } from './member';

type ChangedListener = (snapshot: MemberSnapshot | null) => void;
type ClearedListener = () => void;

/** Holds the signed-in member. Listeners hear of a change in the order in which they were registered. */
export class AuthSessionStore {
  private generation = 0;
  private accountChanges = 0;
  private snapshot: MemberSnapshot | null = null;
  private readonly changedListeners = new Set<ChangedListener>();
  private readonly clearedListeners = new Set<ClearedListener>();

  /** Raised by every change: what was asked for in another generation is stale. */
  getGeneration(): number {
    return this.generation;
  }

  /** Raised when another member signs in or the session ends, and not by changes of the same member. */
  getAccountChanges(): number {
    return this.accountChanges;
  }

  getSnapshot(): MemberSnapshot | null {
    return this.snapshot;
  }

  setSnapshot(snapshot: MemberSnapshot): void {
    this.change(snapshot);
  }

  clear(): void {
    const wasHeld = this.snapshot !== null;
    this.change(null);
    if (wasHeld) for (const listener of this.clearedListeners) listener();
  }

  onChanged(listener: ChangedListener): () => void {
    this.changedListeners.add(listener);
    return () => void this.changedListeners.delete(listener);
  }

  /** Only for clearing a store that held somebody. */
  onCleared(listener: ClearedListener): () => void {
    this.clearedListeners.add(listener);
    return () => void this.clearedListeners.delete(listener);
  }

  private change(snapshot: MemberSnapshot | null): void {
    this.generation += 1;
    if (!snapshot || !this.snapshot || !isSameMember(snapshot.member, this.snapshot.member)) this.accountChanges += 1;
    this.snapshot = snapshot;
    for (const listener of this.changedListeners) listener(snapshot);
  }
}
