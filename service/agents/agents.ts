// The agents that people talk with: one plans a game and writes its design documents, one works on its code. Both are
// small programs that read the request, look things up in tables and write about what they found.
//
//   planning/   ideas, questions, documents and their changes; planApi.ts has its endpoints
//   code/       requests about files, and the patches that answer them; codeApi.ts has its endpoints
import type { Context } from 'hono';
import { afterReply, type ServiceEnv } from '../http';
import type { Pace } from '../pace';
import type { Account } from '../records';
import type { ServiceState } from '../state';
import type { EventStreams } from '../streams';
import type { CodeTask } from './code/codeTasks';
import { Conversations } from './planning/conversations';
import { AgentSteering, type Course } from './steering';
import { Uploads } from './uploads';

/** What the agents know of one account. Nobody else gets to see it. */
class AgentMemory {
  readonly planUploads = new Uploads();
  readonly codeUploads = new Uploads();
  readonly tasks = new Map<string, CodeTask>();
  readonly conversations: Conversations;

  constructor(state: ServiceState, account: Account) {
    this.conversations = new Conversations(state, account);
  }
}

export class Agents {
  readonly steering: AgentSteering;
  /** Dropped together with the account. */
  private readonly memories = new WeakMap<Account, AgentMemory>();

  constructor(
    private readonly state: ServiceState,
    streams: EventStreams,
    readonly pace: Pace,
  ) {
    this.steering = new AgentSteering(streams, pace);
  }

  /** Lets a turn take its course once its request has been answered, or before. */
  async follow(c: Context<ServiceEnv>, { planned }: Course, go: () => Promise<void>): Promise<void> {
    if (planned.loseReply) c.env.outgoing.destroy();
    if (planned.eventsFirst) await go();
    else afterReply(c, () => void go());
  }

  of(account: Account): AgentMemory {
    const known = this.memories.get(account) ?? new AgentMemory(this.state, account);
    this.memories.set(account, known);
    return known;
  }
}
