import { readFileSync } from 'node:fs';
import { join } from 'node:path';

const file = (name: string) => join(import.meta.dirname, 'certificates', name);

/** For a server on this computer whose authority no system knows, as the one of a company. */
export const certificates = {
  cert: readFileSync(file('server.pem')),
  key: readFileSync(file('server.key')),
  authorityFile: file('authority.pem'),
};
