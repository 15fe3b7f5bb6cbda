import { expect, test } from 'vitest';
import { getRequestEffect, type SentRequest } from './requestEffect';

const sent = (path: string, more: Partial<SentRequest> = {}): SentRequest => ({
  method: 'POST',
  url: new URL(path, 'https://shop.example').href,
  body: 'a=1',
  isPing: false,
  from: 'https://shop.example/tea',
  ...more,
});
const beacon = { isPing: true };
const graph = (query: string) => ({ body: JSON.stringify({ query }) });

test.each([
  ['an order', sent('/api/order')],
  ['an order by an address alone', sent('/checkout/placeOrder?id=7', { method: 'GET' })],
  ['an order at an old shop', sent('/order/confirm.php', { method: 'GET' })],
  ['an order without a word about it', sent('/api/next')],
  ['an order to be collected', sent('/click-and-collect')],
  ['an order by a beacon', sent('/a', beacon)],
  ['an order with a click in its address', sent('/one-click/buy')],
  ['an empty order', sent('/go', { body: '' })],
  ['a word that only begins so', sent('/getaway')],
  ['a sign-in', sent('/log-in')],
  ['a deletion', sent('/stats', { method: 'DELETE' })],
  ['a change by GraphQL', sent('/search', graph('mutation Go { go }'))],
  ['a change by name', sent('/rpc', { body: '{"jsonrpc":"2.0","method":"createOrder"}' })],
])('classifies %s as a request that changes something', (_, request) =>
  expect(getRequestEffect(request)).not.toBe('none'),
);

test.each([
  ['a page', sent('/order', { method: 'GET' })],
  ['an order that was placed', sent('/checkout/confirmation', { method: 'GET' })],
  ['the form of a new order', sent('/orders/create', { method: 'GET' })],
  ['the script of a shop', sent('/js/place-order.js', { method: 'GET' })],
  ['a search', sent('/orders/search')],
  ['a list', sent('/api/getOrders')],
  ['more of a list', sent('/load-more')],
  ['what may be counted', sent('/cookie-consent')],
  ['a question by GraphQL', sent('/graphql', graph('query Orders { orders { id } }'))],
  ['a counter', sent('/collect?v=2')],
  ['a counter of clicks', sent('/api/clicks', beacon)],
  ['a counter elsewhere', sent('https://www.google-analytics.com/g/x')],
  ['a beacon to another site', sent('https://eyes.example.org/e', beacon)],
  ['a followed link', sent('/l', { ...beacon, body: 'PING' })],
])('classifies %s as a request that changes nothing', (_, request) =>
  expect(getRequestEffect(request)).toBe('none'),
);
