import { expect, it } from 'vitest';
import { isDirect, readMacProxy, readWindowsProxy } from './systemProxy';

const registry = (enabled: number, server: string, override = '') => `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    User Agent    REG_SZ    Mozilla/4.0
    ProxyEnable    REG_DWORD    0x${enabled}\r
    ProxyServer    REG_SZ    ${server}\r
    ProxyOverride    REG_SZ    ${override}\r
`;

it('reads what people have set in Windows', () => {
  expect(readWindowsProxy(registry(0, 'proxy.corp:8080'))).toBeNull();
  expect(readWindowsProxy('')).toBeNull();
  expect(readWindowsProxy(registry(1, 'proxy.corp:8080', '*.corp;<local>'))).toEqual({
    http: 'proxy.corp:8080',
    https: 'proxy.corp:8080',
    direct: ['*.corp', '<local>'],
  });
  expect(readWindowsProxy(registry(1, 'http=one:80;https=other:443;socks=third:1080'))).toEqual({
    http: 'one:80',
    https: 'other:443',
    direct: [],
  });
  expect(readWindowsProxy(registry(1, 'http=one:80;socks=third:1080'))).toEqual({
    http: 'one:80',
    https: 'socks5://third:1080',
    direct: [],
  });
});

it('reads what people have set in macOS', () => {
  const dictionary = (enabled: number) => `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : 169.254/16
  }
  ExcludeSimpleHostnames : 1
  FTPPassive : 1
  HTTPEnable : 0
  HTTPSEnable : ${enabled}
  HTTPSPort : 3128
  HTTPSProxy : proxy.corp
}`;
  const direct = ['*.local', '169.254/16', '<local>'];
  expect(readMacProxy(dictionary(1))).toEqual({ http: '', https: 'proxy.corp:3128', direct });
  expect(readMacProxy(dictionary(0))).toBeNull();
  const socks = '  SOCKSEnable : 1\n  SOCKSPort : 1080\n  SOCKSProxy : 127.0.0.1\n}';
  const withSocks = dictionary(0).replace(/\}$/, socks);
  expect(readMacProxy(withSocks)).toMatchObject({ http: 'socks5://127.0.0.1:1080', https: 'socks5://127.0.0.1:1080' });
});

it.each([
  ['printer', true],
  ['printer.local', true],
  ['169.254.3.4', true],
  ['192.168.1.9', true],
  ['intranet.corp', true],
  ['www.intranet.corp', false],
  ['local.example', false],
])('%s is asked without the proxy: %s', (host, expected) => {
  const direct = ['<local>', '*.local', '169.254/16', '192.168.*', 'INTRANET.corp'];
  expect(isDirect({ direct }, host)).toBe(expected);
});
