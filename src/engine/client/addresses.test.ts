/*
 * Covers how a page address is classified as cloud or local, and how the links that depend on it
 * are built. Most cases pass a location explicitly; the phone case replaces the global window to
 * exercise the default one. Cloud hosts come from environment values that are read on every call,
 * so stubbing them before each test is enough.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  isCloudHost,
  isLocalOnlyPath,
  localEngineOrigin,
  onCloudHost,
  pairingUrl,
} from './addresses';

/**
 * The functions read just protocol, hostname and origin, which a URL also has.
 */
const at = (address: string) => new URL(address) as unknown as Location;

beforeEach(() => {
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  vi.stubEnv('VITE_TOLVA_CLOUD_TEST_HOST', 'test.example');
});
afterEach(() => {
  vi.unstubAllEnvs();
});

// The middle column is null where the address alone can't decide. Subdomains count for the
// production host but not for the test host, and notcloud.example fails because a dot must precede
// the host name.
it.each([
  ['https://cloud.example/', true, true],
  ['https://EU.Cloud.Example/', true, true],
  ['https://notcloud.example/', null, false],
  ['https://test.example/', null, true],
  ['https://a.test.example/', null, false],
  ['http://[::1]:18899/', false, false],
  ['http://tolva.local/', false, false],
  ['file:///index.html', false, false],
])('recognizes whether %s is on a cloud host', (address, isCloud, isOnCloud) => {
  expect(isCloudHost(at(address))).toBe(isCloud);
  expect(onCloudHost(at(address))).toBe(isOnCloud);
});

it('recognizes no cloud host when the build configures none', () => {
  vi.unstubAllEnvs();
  expect(onCloudHost(at('https://cloud.example/'))).toBe(false);
});

describe('pairing links', () => {
  const page = at('http://192.168.1.5:18899/bots');
  // A server address is returned unchanged, with its query and its own code, if its origin and the
  // exact path /pair match. Otherwise the link is built from the page's origin and the encoded
  // code, where the space becomes %20.
  it.each([
    [undefined, 'http://192.168.1.5:18899/pair#code=A%20B'],
    ['http://192.168.1.5:18899/pair?x=1#code=Z', 'http://192.168.1.5:18899/pair?x=1#code=Z'],
    ['https://elsewhere.example/pair#code=Z', 'http://192.168.1.5:18899/pair#code=A%20B'],
    ['http://192.168.1.5:18899/pairing', 'http://192.168.1.5:18899/pair#code=A%20B'],
    ['no address', 'http://192.168.1.5:18899/pair#code=A%20B'],
  ])(
    'uses the server address %s only if it is a pairing page of this origin',
    (serverAddress, url) => {
      expect(pairingUrl('A B', serverAddress, page)).toBe(url);
    },
  );

  it('falls back to the loopback engine without a web origin', () => {
    // A file address has the text null as its origin, which fails the check for an http address.
    expect(localEngineOrigin(at('file:///index.html'))).toBe('http://127.0.0.1:18899');
  });
});

it('uses the server of the phone app as the engine address', () => {
  const server = at('https://desk.example.org/');
  // The page's own host is a cloud subdomain, so these results show that the paired server takes
  // precedence over it.
  const page = {
    location: at('https://phone.cloud.example/'),
    TolvaPlatformAdapters: { isNative: true, server },
  };
  vi.stubGlobal('window', page);
  expect(onCloudHost()).toBe(false);
  expect(pairingUrl('A')).toBe('https://desk.example.org/pair#code=A');
  // The shared cleanup resets environment values only, so the replaced window has to be undone
  // here.
  vi.unstubAllGlobals();
});

// The query is cut off before the comparison. Listed paths must match exactly, so the plural form
// is not local, while everything below the provisioner path is.
it('recognizes API paths that only a local engine serves', () => {
  expect(isLocalOnlyPath('/api/local-computer?x=1')).toBe(true);
  expect(isLocalOnlyPath('/api/provisioner/jobs')).toBe(true);
  expect(isLocalOnlyPath('/api/local-computers')).toBe(false);
});
