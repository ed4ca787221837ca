// Schemas would try whether they may turn text into code. The page's policy forbids it and reports the attempt, so they
// are told before the first of them is made.
import { config } from 'zod';

config({ jitless: true });
