// Runs the stand-in service until it is stopped: `PORT=4870 node build/service/main.js`. It remembers what was made until
// the folder beside it is deleted, or in the folder that MEMORY_DIR names. QUORVEL_SERVICE_MANNER=difficult makes it as
// awkward as its API allows (manner.ts).
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type RunningService, startService } from './createService';
import { usualManner } from './manner';
import { ServiceMemory } from './memory';
import { DEMO_EMAIL, DEMO_PASSWORD } from './seed';

const DEFAULT_PORT = 4870;

const memory = new ServiceMemory(
  process.env.MEMORY_DIR ?? fileURLToPath(new URL('../service-memory', import.meta.url)),
);

const manner = usualManner();

const start = (port: number, kept?: ServiceMemory) =>
  startService({
    port,
    manner,
    pace: 1,
    pastWork: true,
    ...(kept && { memory: kept }),
    onMail: ({ to, subject, secret }) => console.log(`Mail to ${to}: ${subject}: ${secret}`),
  });

const RETRY_MS = 250;
const MOST_RETRIES = 16;

/** A port that is taken belongs to the last run, which is still ending, to one that goes on, or to another program. */
async function begin(port: number, retries = 0): Promise<RunningService> {
  try {
    return await start(port, memory);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    const isService = await fetch(`http://127.0.0.1:${port}/__streams`).then(
      ({ ok }) => ok,
      () => false,
    );
    if (!isService) return start(0, memory);
    if (retries === MOST_RETRIES) return start(0); // without the memory, which the other service uses
    await wait(RETRY_MS);
    return begin(port, retries + 1);
  }
}

const service = await begin(Number(process.env.PORT ?? DEFAULT_PORT) || memory.port);
console.log(`Stand-in service (${manner}) at ${service.url}, sign in as ${DEMO_EMAIL} with ${DEMO_PASSWORD}`);

for (const signal of ['SIGTERM', 'SIGINT'] as const) {
  process.once(signal, () => void service.close().finally(() => process.exit()));
}
