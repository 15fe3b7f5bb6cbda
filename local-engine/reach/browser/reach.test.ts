/*
 * Checks which addresses a browser's connection may open, mostly against one real server on
 * 127.0.0.1. That server stands in both for a page's server and for a SOCKS proxy, and notes the
 * bytes it receives as hex in a shared list, where the last test reads what the proxy was asked.
 * The cases on neighbouring addresses open no connection and use made-up network cards.
 */
import { createServer, type Server, type Socket } from 'node:net';
import { hostname, type NetworkInterfaceInfo } from 'node:os';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Settings } from '../../settings';
import { isNextDoor } from '../connectors/nextDoor';
import { reach, type Way } from './reach';

let server: Server;
let port: number;
const asked: string[] = [];

/** Takes every connection: as a page's server, and as a proxy that says yes to everything. */
function serve(socket: Socket): void {
  // A short message that starts with 5 is the SOCKS greeting and gets "no sign-in needed";
  // anything else gets the ten bytes that grant a connection.
  socket.on('data', (data) => {
    asked.push(data.toString('hex'));
    socket.write(
      data[0] === 5 && data.length < 5 ? '\x05\x00' : '\x05\x00\x00\x01\x00\x00\x00\x00\x00\x00',
    );
  });
  // Without a listener, an error such as a reset connection would be thrown and end the run.
  socket.on('error', () => {});
}

beforeAll(async () => {
  server = createServer(serve);
  // Port 0 lets the system pick a free one, so the number is known only after listening has begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  port = (server.address() as { port: number }).port;
});
afterAll(() => server.close());

/**
 * With its default of 1, the engine's port differs from the test server's, which then counts as
 * some other program.
 */
const wayWith = (way: Partial<Way>, ownPort = 1): Way => ({
  settings: { port: ownPort, hosts: ['tolva.example'] } as unknown as Settings,
  mayReachNetwork: true,
  proxy: null,
  say: String,
  ...way,
});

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
])('the engine is out of reach as %s', async (host) => {
  await expect(reach(host, port, wayWith({}, port))).rejects.toThrow('Tolva itself');
});

test('other ports of this computer follow the setting; a name of the engine never opens', async () => {
  (await reach('localhost', port, wayWith({}))).destroy();
  const closed = wayWith({ mayReachNetwork: false });
  await expect(reach('localhost', port, closed)).rejects.toThrow('own network');
  await expect(reach('tolva.example', 443, wayWith({}))).rejects.toThrow('Tolva itself');
});

/** Public addresses, as a rented computer has them, and a tunnel that claims half of the internet. */
const cards = ['198.51.100.7/24', '2001:db8:7::7/64', '203.0.113.7/1'].map((cidr) => ({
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
])('%s lies next door: %s', (address, isNear) => {
  expect(isNextDoor(address, { card: cards as NetworkInterfaceInfo[] })).toBe(isNear);
});

test("the user's proxy gets the address that was looked at, not the name", async () => {
  const way = wayWith({ proxy: { host: '127.0.0.1', port } });
  // Nothing has to listen on 8080, since the proxy only pretends to connect.
  (await reach('localhost', 8080, way)).destroy();
  // Connect to an address of the older kind: 127.0.0.1, port 8080.
  expect(asked.at(-1)).toBe('05010001' + '7f000001' + '1f90');
});
