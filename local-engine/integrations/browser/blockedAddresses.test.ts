/*
 * Tests which connections connectToHost opens or refuses, against a real server on the loopback
 * address that also plays a SOCKS proxy. Each test builds its policy with createPolicy, and the
 * port given there decides whether the test server counts as the engine or as another program. The
 * check for the local network runs on made-up interfaces instead.
 */
import { createServer, type Server, type Socket } from 'node:net';
import { hostname, type NetworkInterfaceInfo } from 'node:os';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Settings } from '../../settings';
import { isInOwnNetwork } from '../connectors/localAddresses';
import { connectToHost, type EgressPolicy } from './blockedAddresses';

let server: Server;
/**
 * Known only once beforeAll has run. The tables of test.each are built earlier, so only test
 * bodies may read it.
 */
let port: number;
/**
 * Every chunk that the server got, as hex, across all tests.
 */
const received: string[] = [];

/** Accepts every connection, as a web server and as a SOCKS proxy. */
function serve(socket: Socket): void {
  socket.on('data', (data) => {
    // Recorded before the answer goes out, so a client that has its answer can rely on finding its
    // request here.
    received.push(data.toString('hex'));
    // A SOCKS5 greeting has version 5 and fewer than five bytes, and the answer picks "no
    // authentication". Anything longer gets the ten bytes that report a successful connection.
    socket.write(
      data[0] === 5 && data.length < 5 ? '\x05\x00' : '\x05\x00\x00\x01\x00\x00\x00\x00\x00\x00',
    );
  });
  // Without a listener, a connection reset by a client would end the test run with an uncaught
  // error.
  socket.on('error', () => {});
}

beforeAll(async () => {
  server = createServer(serve);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  port = (server.address() as { port: number }).port;
});
afterAll(() => server.close());

/**
 * By default the engine has port 1, so the test server is some other program on this computer.
 */
const createPolicy = (way: Partial<EgressPolicy>, ownPort = 1): EgressPolicy => ({
  settings: { port: ownPort, hosts: ['tolva.example'] } as unknown as Settings,
  mayReachNetwork: true,
  canAllowNetwork: true,
  proxy: null,
  translate: String,
  ...way,
});

// Different spellings of this computer. For example, 2130706433 is 127 × 2^24 + 1, which is
// 127.0.0.1.
test.each([
  '127.0.0.1',
  'localhost',
  'any.localhost',
  '127.1',
  '2130706433',
  '0.0.0.0',
  '::1',
  '::ffff:7f00:1',
  hostname(),
])('refuses connections to the engine at %s', async (host) => {
  await expect(connectToHost(host, port, createPolicy({}, port))).rejects.toThrow('Tolva itself');
});

test('the setting opens other ports of this computer, but never a host name of the engine', async () => {
  (await connectToHost('localhost', port, createPolicy({}))).destroy();
  const closed = createPolicy({ mayReachNetwork: false });
  await expect(connectToHost('localhost', port, closed)).rejects.toThrow('own network');
  const lent = createPolicy({ mayReachNetwork: false, canAllowNetwork: false });
  await expect(connectToHost('localhost', port, lent)).rejects.toThrow('Only their own bots');
  await expect(connectToHost('tolva.example', 443, createPolicy({}))).rejects.toThrow(
    'Tolva itself',
  );
});

/**
 * Public addresses, as a rented server has them, and a VPN whose subnet covers half of the
 * internet.
 */
const interfaces = ['198.51.100.7/24', '2001:db8:7::7/64', '203.0.113.7/1'].map((cidr) => ({
  address: cidr.replace(/\/.*/, ''),
  cidr,
}));

test.each([
  ['198.51.100.7', true],
  ['198.51.100.9', true],
  ['2001:db8:7::9', true],
  ['203.0.113.7', true],
  ['198.51.101.9', false],
  ['2001:db8:8::9', false],
  ['203.0.113.8', false],
])('checks whether %s is in the local network: %s', (address, isNear) => {
  expect(isInOwnNetwork(address, { card: interfaces as NetworkInterfaceInfo[] })).toBe(isNear);
});

test('the proxy gets the address that was checked, not the host name', async () => {
  const way = createPolicy({ proxy: { host: '127.0.0.1', port } });
  (await connectToHost('localhost', 8080, way)).destroy();
  // SOCKS request: connect to the IPv4 address 127.0.0.1, port 8080.
  expect(received.at(-1)).toBe('05010001' + '7f000001' + '1f90');
});
