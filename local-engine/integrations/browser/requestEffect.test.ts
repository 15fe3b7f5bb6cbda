/*
 * Checks `isReading` from both sides: the first table holds requests that must count as a change,
 * the second those that must not. Many rows pair a misleading address with a method or body that
 * decides otherwise, so they also fix the order of the checks in `isReading`.
 */
import { expect, test } from 'vitest';
import { isReading } from './requestEffect';
import type { SentRequest } from './sentRequest';

/**
 * By default this is a POST from the shop to itself whose body says nothing. Such a request counts
 * as a change unless something marks it as reading. A full address as `path` replaces the shop's
 * host.
 */
const sent = (path: string, more: Partial<SentRequest> = {}): SentRequest => ({
  method: 'POST',
  url: new URL(path, 'https://shop.example').href,
  body: 'a=1',
  isForm: false,
  isPing: false,
  from: 'https://shop.example/tea',
  ...more,
});
const beacon = { isPing: true };
/**
 * The name of the call decides before the address is looked at: `/livewire/update` contains a word
 * for a change, yet `gotoPage` there only reads.
 */
const livewire = (method: string) => ({
  body: JSON.stringify({ components: [{ updates: {}, calls: [{ method, params: [2] }] }] }),
});
const graph = (query: string) => ({ body: JSON.stringify({ query }) });

// `/stats` with DELETE shows that the method comes before the tracking paths, and
// `/click-and-collect` that a word for ordering outweighs "collect".
test.each([
  ['an order', sent('/api/order')],
  ['an order placed by a GET request', sent('/checkout/placeOrder?id=7', { method: 'GET' })],
  ['an order at a PHP shop', sent('/order/confirm.php', { method: 'GET' })],
  ['an order at a neutral path', sent('/api/next')],
  ['a click-and-collect order', sent('/click-and-collect')],
  ['an order sent as a beacon', sent('/a', beacon)],
  ['a one-click order', sent('/one-click/buy')],
  ['an order without a body', sent('/go', { body: '' })],
  ['a path that only begins like a read request', sent('/getaway')],
  ['a sign-in', sent('/log-in')],
  ['an action that deletes', sent('/todo/list', { body: 'action=delete&id=7' })],
  ['a consent that is stored', sent('/consents')],
  ['a new entry of a list', sent('/shopping/list')],
  ['a deletion by a form', sent('/notes/7', { body: '_method=delete' })],
  ['a Livewire call that archives', sent('/livewire/update', livewire('archive'))],
  [
    'a stored GraphQL operation that pins',
    sent('/graphql', { body: '{"operationName":"PinNote"}' }),
  ],
  ['a deletion', sent('/stats', { method: 'DELETE' })],
  ['a GraphQL mutation', sent('/search', graph('mutation Go { go }'))],
  [
    'a JSON-RPC method that creates something',
    sent('/rpc', { body: '{"jsonrpc":"2.0","method":"createOrder"}' }),
  ],
])('classifies %s as a request that changes something', (_, request) =>
  expect(isReading(request)).toBe(false),
);

// A GET request counts as reading unless its whole path names an order, so `/orders/create`
// passes. In `get_orders` the verb at the start outweighs the word for ordering.
test.each([
  ['opening a page', sent('/order', { method: 'GET' })],
  ['the confirmation page of an order', sent('/checkout/confirmation', { method: 'GET' })],
  ['the form for a new order', sent('/orders/create', { method: 'GET' })],
  ['a script file with an order in its name', sent('/js/place-order.js', { method: 'GET' })],
  ['a search', sent('/orders/search')],
  ['a list', sent('/api/getOrders')],
  ['the next page of a Livewire list', sent('/livewire/update', livewire('gotoPage'))],
  ['the price of a size', sent('/products/7/price')],
  ['presence', sent('/presence', { method: 'PUT' })],
  ['an action that lists orders', sent('/ajax/list', { body: 'action=get_orders' })],
  ['loading more of a list', sent('/load-more')],
  ['a GraphQL query', sent('/graphql', graph('query Orders { orders { id } }'))],
  ['a page view counter', sent('/collect?v=2')],
  ['a click counter', sent('/api/clicks', beacon)],
  ['analytics on another site', sent('https://www.google-analytics.com/g/x')],
  ['a beacon to another site', sent('https://eyes.example.org/e', beacon)],
  ['the ping of a followed link', sent('/l', { ...beacon, body: 'PING' })],
])('classifies %s as a request that changes nothing', (_, request) =>
  expect(isReading(request)).toBe(true),
);

test('a body with many blanks does not keep others waiting', () => {
  const start = performance.now();
  // The search for `_method` must not try every way to divide the blanks between two parts of its
  // pattern: with 100,000 of them, that would be billions of steps.
  isReading(sent('/next', { body: `_method${' '.repeat(100_000)}` }));
  expect(performance.now() - start).toBeLessThan(1000);
});
