/*
 * Checks over real sockets that one port answers at both loopback addresses, and what happens when
 * [::1] is taken or does not exist. Each test gets a new server and a new abort controller, which
 * `listen` passes on and which are both released afterwards.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, Server } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isPortTaken, listenAtLocalhost } from './listenAtLocalhost';
import { hasIpv6 } from './testPort';

let server: Server;
let ending: AbortController;
beforeEach(() => {
  server = createServer((socket) => socket.end());
  ending = new AbortController();
});
afterEach(() => {
  ending.abort();
  server.close();
});

const listen = (port: number) => listenAtLocalhost(server, port, ending.signal);
const canConnect = (port: number, host: string) =>
  once(connect({ port, host }), 'connect').then(
    () => true,
    () => false,
  );

test.runIf(hasIpv6)('listens at both addresses until the engine ends', async () => {
  const port = await listen(0);
  expect([await canConnect(port, '127.0.0.1'), await canConnect(port, '::1')]).toEqual([
    true,
    true,
  ]);
  ending.abort();
  expect(await canConnect(port, '::1')).toBe(false);
});

test.runIf(hasIpv6)('a port that another program has only at [::1] counts as taken', async () => {
  const other = createServer();
  await once(other.listen(0, '::1'), 'listening');
  const { port } = other.address() as AddressInfo;
  const failure = await listen(port).catch((error) => error);
  expect(failure).toMatchObject({ port });
  expect(isPortTaken(failure)).toBe(true);
  expect(await canConnect(port, '127.0.0.1')).toBe(false);

  // The system may choose such a port too.
  vi.spyOn(server, 'address').mockReturnValueOnce({ port } as AddressInfo);
  // The first attempt reads the mocked, taken port; the second reads the real one.
  const free = await listen(0);
  expect(free).not.toBe(port);
  expect(await canConnect(free, '::1')).toBe(true);
  other.close();
});

test.each(['EADDRNOTAVAIL', 'EAFNOSUPPORT'])('starts without IPv6 (%s)', async (code) => {
  // Kept before the spy replaces it, or the mock would call itself.
  const { listen: listenAnywhere } = Server.prototype;
  vi.spyOn(Server.prototype, 'listen').mockImplementation(function (this: Server, ...options) {
    if ((options[0] as { host?: string }).host !== '::1')
      return listenAnywhere.apply(this, options);
    process.nextTick(() => this.emit('error', Object.assign(new Error(code), { code })));
    return this;
  });
  expect(await canConnect(await listen(0), '127.0.0.1')).toBe(true);
});
