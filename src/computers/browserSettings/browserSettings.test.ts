import { expect, it } from 'vitest';
import {
  browserSettingsFromConfig,
  containerRuntimeHint,
  validateSocksProxy,
} from './browserSettings';

it.each([
  [{}, { state: 'unknown', idleTimeoutMinutes: 10, proxyEditable: true, localNetwork: null }],
  [
    { cloudHome: true, features: { browser: false } },
    { state: 'off', idleTimeoutMinutes: 3 },
  ],
  [
    { browserEngine: { kind: 'engine', idleTimeoutMinutes: 7.9 } },
    { state: 'ready', idleTimeoutMinutes: 7 },
  ],
  [
    { browserEngine: { kind: 'engine', noChrome: true, idleTimeoutMinutes: null } },
    { state: 'no-chrome', idleTimeoutMinutes: 0 },
  ],
  [
    { browserEngine: { installing: true, kind: 'engine', idleTimeoutMinutes: 61 } },
    { state: 'installing', idleTimeoutMinutes: 10 },
  ],
  [
    { browserEngine: { kind: 'unavailable', engine: ' chrome ' } },
    { state: 'not-installed', engine: 'chrome' },
  ],
  [
    { team: {}, browserEngine: { egress: { proxyConfigured: true, localNetwork: false } } },
    { proxySaved: true, proxyEditable: false, localNetwork: false },
  ],
])('reads the browser settings from %j', (config, settings) => {
  expect(browserSettingsFromConfig(config)).toMatchObject(settings);
});

it.each([
  [' SOCKS5://proxy.example:01080/ ', 'socks5://proxy.example:1080'],
  ['socks5://[::1]:9050', 'socks5://[::1]:9050'],
  ['  ', 'empty'],
  ['http://a:1', 'scheme'],
  ['socks5://', 'scheme'],
  ['socks5://me:secret@host:1080', 'auth'],
  ['socks5://-host:1080', 'host'],
  ['socks5://host', 'port'],
  ['socks5://host:70000', 'port'],
])('checks the proxy "%s": %s', (typed, found) => {
  const check = validateSocksProxy(typed);
  expect(check.ok ? check.value : check.reason).toBe(found);
});

it.each([
  ['Start OrbStack first.', { key: 'start', runtime: 'OrbStack' }],
  ['Please install a supported container runtime, then retry', { key: 'install', runtime: null }],
  ['The disk is full. Start Docker first.', { key: 'other', runtime: null }],
  [null, { key: 'other', runtime: null }],
])('finds the hint for the container problem "%s"', (problem, hint) => {
  expect(containerRuntimeHint(problem)).toEqual(hint);
});
