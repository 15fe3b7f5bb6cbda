import { expect, test } from 'vitest';
import { type Ways, widestAddress } from './pageAddress';

const here = 'http://127.0.0.1:18899';
const home = 'http://192.168.1.5:18899';
const tailnet = 'https://desk.tail.ts.net';
const own = 'https://tolva.example';
const shut = { asked: here, home: null, tailnet: null, own: null, letsComputersIn: false };

test.each<[string, Partial<Ways>, string, string]>([
  ['the home network', { home, tailnet }, home, 'home'],
  ['the tailnet', { tailnet, letsComputersIn: true }, tailnet, 'devices'],
  ['a tailnet for phones', { tailnet }, tailnet, 'phones'],
  ['a public name', { home, tailnet, own }, own, 'everybody'],
  ['a name at home', { own: 'https://nas.local' }, 'https://nas.local', 'home'],
  ['the name by which somebody asks', { asked: own, home }, own, 'everybody'],
  ['an address by which somebody asks', { asked: home }, home, 'home'],
])('with %s links open there', (_, ways, origin, audience) => {
  expect(widestAddress({ ...shut, ...ways })).toEqual({ origin, audience });
});

test.each<Partial<Ways>>([{}, { own: 'http://a.localhost:1' }])(
  'with %j nobody else finds this computer',
  (ways) => expect(widestAddress({ ...shut, ...ways })).toBeNull(),
);
