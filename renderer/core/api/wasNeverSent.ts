import type { ApiNetworkDiagnostic } from '../../../shared/bridge';

const FAILED_BEFORE =
  /^ERR_(CONNECTION_REFUSED|NAME_NOT_RESOLVED|ADDRESS_UNREACHABLE|INTERNET_DISCONNECTED|TUNNEL_CONNECTION_FAILED|CERT_\w+)$/;

/** Whether a request without an answer has never left, or found nobody: what it asked for can't have happened. */
export const wasNeverSent = (diagnostic: unknown): boolean =>
  FAILED_BEFORE.test(String((Object(diagnostic) as Partial<ApiNetworkDiagnostic>).networkCode));
