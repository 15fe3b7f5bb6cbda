// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { passkeyBrowserUrl, passkeySupportHere } from './passkeySupport';

// Each row holds the address, the passkey domain, the expected problems and the suggested address.
// A loopback IP address leads to the security screen on `localhost`, while `my-mac` keeps its
// path, query and hash.
it.each([
  [
    'http://127.0.0.1:8080/x',
    'localhost',
    ['ip_host', 'rp_mismatch'],
    'http://localhost:8080/#s=security',
  ],
  ['https://[::1]/', '', ['ip_host'], 'https://localhost/#s=security'],
  ['http://my-mac:8080/x?a#b', 'localhost', ['rp_mismatch'], 'http://localhost:8080/x?a#b'],
  ['https://192.168.1.5/', '', ['ip_host'], 'https://cloud.example'],
  [
    'http://192.168.1.5:8080/',
    'localhost',
    ['ip_host', 'rp_mismatch'],
    // On a phone, `localhost` would not lead to the engine.
    'https://cloud.example',
  ],
  ['https://my.cloud.example/', 'cloud.example', [], 'https://cloud.example'],
])(
  'at %s with the passkey domain "%s", finds the problems %o and suggests %s',
  (address, rpId, reasons, url) => {
    vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
    // A `URL` has the address fields that both functions read, so the test needs no real
    // navigation.
    const location = new URL(address) as unknown as Location;
    const page = { location, navigator: { userAgent: '' } } as Window;
    expect(passkeySupportHere(rpId, page).reasons).toEqual(reasons);
    expect(passkeyBrowserUrl(rpId, location)).toBe(url);
    vi.unstubAllEnvs();
  },
);
