// What developers can see of the talk with the code agent. Nothing secret gets into it.

/** Switched on by hand, in the console of a development build. */
export const agentDebug = { isOn: false };

export function logAgentDebug(message: string, detail?: unknown): void {
  if (agentDebug.isOn) console.info(`[editor-agent] ${message}`, redactForLog(detail));
}

export function logAgentError(message: string, error: unknown): void {
  if (agentDebug.isOn) console.info(`[editor-agent] ${message} error`, redactForLog(error));
}

const SECRET_KEY =
  /^(?:(?:proxy-)?authorization|(?:set-)?cookie|(?:access|refresh|id)[-_]?token|token|password|secret|api[-_]?key)$/i;

function redactForLog(value: unknown, seen = new Set<object>()): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (seen.has(value)) return '[Circular]';
  seen.add(value);
  if (value instanceof Error) {
    const { name, message, status, body } = value as Error & { status?: unknown; body?: unknown };
    return { name, message, status, body: redactForLog(body, seen) };
  }
  if (Array.isArray(value)) return value.map((member) => redactForLog(member, seen));
  const entries = Object.entries(value);
  return Object.fromEntries(
    entries.map(([key, field]) => [key, SECRET_KEY.test(key) ? '[REDACTED]' : redactForLog(field, seen)]),
  );
}
