/*
 * Checks which address findPublicAddress picks for shared links and which audience it reports.
 * Each case lays a few origins over a base in which the engine is known by its loopback address
 * alone.
 */
import { expect, test } from 'vitest';
import { findPublicAddress, type Origins } from './pageAddress';

const localhost = 'http://127.0.0.1:18899';
const homeAddress = 'http://192.168.1.5:18899';
const tailnetAddress = 'https://desk.tail.ts.net';
const publicAddress = 'https://tolva.example';
const noOrigins = {
  requested: localhost,
  home: null,
  tailnet: null,
  own: null,
  allowsComputers: false,
};

test.each<[string, Partial<Origins>, string, string]>([
  ['the home network', { home: homeAddress, tailnet: tailnetAddress }, homeAddress, 'home'],
  ['the tailnet', { tailnet: tailnetAddress, allowsComputers: true }, tailnetAddress, 'devices'],
  ['a tailnet that only phones can use', { tailnet: tailnetAddress }, tailnetAddress, 'phones'],
  [
    'a public host name',
    { home: homeAddress, tailnet: tailnetAddress, own: publicAddress },
    publicAddress,
    'everybody',
  ],
  ['a host name in the home network', { own: 'https://nas.local' }, 'https://nas.local', 'home'],
  [
    'the host name of the request',
    { requested: publicAddress, home: homeAddress },
    publicAddress,
    'everybody',
  ],
  ['the IP address of the request', { requested: homeAddress }, homeAddress, 'home'],
])(
  'selects the address and the audience of shared links for %s',
  (_, origins, origin, audience) => {
    expect(findPublicAddress({ ...noOrigins, ...origins })).toEqual({ origin, audience });
  },
);

test.each<Partial<Origins>>([{}, { own: 'http://a.localhost:1' }])(
  'finds no address that other devices can open for %j',
  (origins) => expect(findPublicAddress({ ...noOrigins, ...origins })).toBeNull(),
);
