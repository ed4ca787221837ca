// Runs the stand-in service until it is stopped: `PORT=4870 node build/service/main.js`.
import { startService } from './createService';
import { DEMO_EMAIL, DEMO_PASSWORD } from './seed';

const DEFAULT_PORT = 4870;

const start = (port: number) =>
  startService({
    port,
    pace: 1,
    onMail: ({ to, subject, secret }) => console.log(`Mail to ${to}: ${subject}: ${secret}`),
  });

// Another one may still run, or another program: any free port will do, since the line below names it.
const service = await start(Number(process.env.PORT ?? DEFAULT_PORT)).catch((error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  return start(0);
});
console.log(`Stand-in service at ${service.url}, sign in as ${DEMO_EMAIL} with ${DEMO_PASSWORD}`);
