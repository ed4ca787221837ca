// Runs the stand-in service until it is stopped: `PORT=4870 node service.js`.
import { startService } from './createService';
import { DEMO_EMAIL, DEMO_PASSWORD } from './seed';

const DEFAULT_PORT = 4870;

const service = await startService({
  port: Number(process.env.PORT ?? DEFAULT_PORT),
  onMail: ({ to, subject, secret }) => console.log(`Mail to ${to}: ${subject}: ${secret}`),
});
console.log(`Stand-in service at ${service.url}, sign in as ${DEMO_EMAIL} with ${DEMO_PASSWORD}`);
