import { expect, test } from 'vitest';
import { findPublicAddress, type Origins } from './pageAddress';

const here = 'http://127.0.0.1:18899';
const home = 'http://192.168.1.5:18899';
const tailnet = 'https://desk.tail.ts.net';
const own = 'https://tolva.example';
const noOrigins = { requested: here, home: null, tailnet: null, own: null, allowsComputers: false };

test.each<[string, Partial<Origins>, string, string]>([
  ['the home network', { home, tailnet }, home, 'home'],
  ['the tailnet', { tailnet, allowsComputers: true }, tailnet, 'devices'],
  ['a tailnet for phones', { tailnet }, tailnet, 'phones'],
  ['a public name', { home, tailnet, own }, own, 'everybody'],
  ['a name at home', { own: 'https://nas.local' }, 'https://nas.local', 'home'],
  ['the name by which somebody asks', { requested: own, home }, own, 'everybody'],
  ['an address by which somebody asks', { requested: home }, home, 'home'],
])('selects the address and the audience of shared links for %s', (_, ways, origin, audience) => {
  expect(findPublicAddress({ ...noOrigins, ...ways })).toEqual({ origin, audience });
});

test.each<Partial<Origins>>([{}, { own: 'http://a.localhost:1' }])(
  'finds no address that other devices can open for %j',
  (ways) => expect(findPublicAddress({ ...noOrigins, ...ways })).toBeNull(),
);
