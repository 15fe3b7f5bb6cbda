// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { createSandboxPageUrl, findSandboxOrigin, SANDBOX_ORIGIN } from './sandboxOrigin';

/**
 * A URL has the protocol, hostname, port and origin that the function reads, so it can stand in
 * for `window.location`.
 */
const place = (address: string) => new URL(address);

// Without a port in the address, `port` is empty and no colon may follow the host name. A setting
// wins over the address and loses its final slash.
test.each([
  ['http://127.0.0.1:18899/', undefined, 'http://sandbox.localhost:18899'],
  ['http://localhost/', undefined, 'http://sandbox.localhost'],
  ['http://192.168.1.5:18899/', undefined, 'http://192.168.1.5:18899'],
  ['https://tolva.example/', undefined, 'https://tolva.example'],
  // The phone app serves its own files under https://localhost.
  ['https://localhost/', undefined, 'https://localhost'],
  ['https://tolva.example/', 'https://apps.example/', 'https://apps.example'],
])('finds the sandbox origin for %s with the setting %s', (address, setting, origin) => {
  expect(findSandboxOrigin(place(address), setting)).toBe(origin);
});

// Only a plain http or https origin is passed on; "null" and a file address leave the query out.
test.each([
  ['https://tolva.example', '?origin=https%3A%2F%2Ftolva.example'],
  ['null', ''],
  ['file:///a', ''],
])('builds the sandbox page URL for the client origin %s', (origin, query) => {
  expect(createSandboxPageUrl('canvas.v3.html', origin)).toBe(
    `${SANDBOX_ORIGIN}/canvas.v3.html${query}`,
  );
});
