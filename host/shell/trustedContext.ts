// Whose certificates the host trusts: Node.js brings a list of its own, while companies, schools and virus scanners
// that inspect TLS connections add themselves to the system's.
import { existsSync, readFileSync } from 'node:fs';
import tls, { type SecureContext } from 'node:tls';

/** Since Node.js 22.15; Windows and macOS tell their list no other way. */
const { getCACertificates } = tls as { getCACertificates?(source: 'default' | 'system'): string[] };

/** Where the distributions of Linux keep theirs. */
const BUNDLES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];

function trustedAuthorities(env: NodeJS.ProcessEnv): string[] {
  const named = [env.SSL_CERT_FILE, env.NODE_EXTRA_CA_CERTS];
  const files = [...named, ...(getCACertificates ? [] : [BUNDLES.find((file) => existsSync(file))])];
  const read = (file: string | undefined) => {
    try {
      return file ? [readFileSync(file, 'utf8')] : [];
    } catch (error) {
      console.warn('Certificates that the system trusts could not be read.', error);
      return [];
    }
  };
  const known = getCACertificates
    ? [...getCACertificates('default'), ...getCACertificates('system')]
    : tls.rootCertificates;
  return [...new Set([...known, ...files.flatMap(read)])];
}

/** For every connection of the host: to read the lists takes a moment. */
export function trustedContext(env: NodeJS.ProcessEnv): SecureContext {
  try {
    return tls.createSecureContext({ ca: trustedAuthorities(env) });
  } catch (error) {
    console.warn('The system trusts certificates that can not be read.', error);
    return tls.createSecureContext();
  }
}
