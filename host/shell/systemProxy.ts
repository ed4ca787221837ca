// The proxy that people have set in Windows or macOS. Scripts that choose one for each address aren't read.
import { outcomeOf } from './run';

export interface ProxySettings {
  http: string;
  https: string;
  /** Hosts that are asked without it: names, also with `*`, and `<local>` for all that have no dot. */
  direct: readonly string[];
}

const REGISTRY_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Internet Settings`;

/** null where none is set, or none can be told. */
export async function systemProxy(): Promise<ProxySettings | null> {
  const ask = async (program: string, args: string[], understand: (output: string) => ProxySettings | null) => {
    try {
      return understand((await outcomeOf(program, args)).output);
    } catch (error) {
      console.warn('The proxy settings of the system could not be read.', error);
      return null;
    }
  };
  if (process.platform === 'win32') return ask('reg.exe', ['query', REGISTRY_KEY], readWindowsProxy);
  if (process.platform === 'darwin') return ask('scutil', ['--proxy'], readMacProxy);
  return null;
}

/** `ProxyServer` is one for all schemes, or a list such as `http=one:80;https=other:443`. */
export function readWindowsProxy(registry: string): ProxySettings | null {
  const read = (name: string) =>
    new RegExp(`^[ \\t]*${name}[ \\t]+REG_\\w+[ \\t]*(.*?)[ \\t\\r]*$`, 'im').exec(registry)?.[1] ?? '';
  if (Number(read('ProxyEnable')) !== 1) return null;
  const server = read('ProxyServer');
  const proxyFor = (scheme: string) =>
    server.includes('=') ? (new RegExp(`(?:^|;)\\s*${scheme}=([^;]+)`, 'i').exec(server)?.[1]?.trim() ?? '') : server;
  return settings(proxyFor, read('ProxyOverride').split(';'));
}

export function readMacProxy(dictionary: string): ProxySettings | null {
  const read = (name: string) => new RegExp(`^\\s*${name} : (.*)$`, 'm').exec(dictionary)?.[1]?.trim() ?? '';
  const proxyFor = (scheme: string) => {
    const name = scheme.toUpperCase();
    return read(`${name}Enable`) === '1' ? `${read(`${name}Proxy`)}:${read(`${name}Port`) || 80}` : '';
  };
  const [, exceptions = ''] = /ExceptionsList : <array> \{([^}]*)\}/.exec(dictionary) ?? [];
  const direct = [...exceptions.matchAll(/^\s*\d+ : (.*)$/gm)].map(([, host = '']) => host.trim());
  if (read('ExcludeSimpleHostnames') === '1') direct.push('<local>');
  return settings(proxyFor, direct);
}

/** A SOCKS proxy is the fallback for schemes without a proxy of their own. */
function settings(proxyFor: (scheme: string) => string, direct: readonly string[]): ProxySettings | null {
  const socks = proxyFor('socks');
  const instead = socks && `socks5://${socks.replace(/^.*:\/\//, '')}`;
  const [http, https] = [proxyFor('http') || instead, proxyFor('https') || instead];
  return http || https ? { http, https, direct: direct.filter(Boolean) } : null;
}

export function isDirect({ direct }: Pick<ProxySettings, 'direct'>, host: string): boolean {
  return direct.some((pattern) => {
    if (pattern === '<local>') return !host.includes('.');
    // `169.254/16` stands for all addresses that begin so.
    const wanted = pattern.replace(/^(\d+(?:\.\d+){0,2})\/(?:8|16|24)$/, '$1.*').toLowerCase();
    const parts = wanted.split('*').map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
    return new RegExp(`^${parts.join('.*')}$`).test(host.toLowerCase());
  });
}
