/*
 * Checks with two tables how a path and a page address become a socket URL or an error, and which
 * subprotocols carry a ticket.
 */
import { expect, test } from 'vitest';
import { screenSubprotocols } from '../../engine/endpoints/screenTicket';
import { screenSocketUrl } from './screenSocket';

/**
 * A `URL` has all four fields that `screenSocketUrl` reads, so no browser window is needed.
 */
const pageAt = (address: string) => new URL(address);

test.each([
  ['http://localhost:5173/', '/s', 'ws://localhost:5173/s'],
  ['http://[::1]:80/', '/s', 'ws://[::1]/s'],
  ['https://tolva.test/a', '/s', 'wss://tolva.test/s'],
  ['http://192.168.1.2/', '/s', 'tls_required'],
  ['https://tolva.test/', 'https://evil.test/s', 'invalid_response'],
  ['https://tolva.test/', '//evil.test/s', 'invalid_response'],
  ['https://tolva.test/', '/s?ticket=1', 'invalid_response'],
  ['https://tolva.test/', '/s#1', 'invalid_response'],
])(
  'for a page at %s and the path %s, the screen socket address is %s',
  (address, path, expected) => {
    const find = () => screenSocketUrl(path, pageAt(address));
    // The expected addresses contain a colon and the error codes do not, which tells the two kinds
    // of row apart.
    if (expected.includes(':')) expect(find()).toBe(expected);
    else expect(find).toThrow(expected);
  },
);

test.each([
  ['tolva.ticket.12345678', '12345678'],
  ['tolva-c2-ticket.12345678', '12345678'],
  ['tolva-c2-ticket.tolva.ticket.1', 'tolva.ticket.1'],
  ['1234567', null],
  ['1234 5678', null],
  [null, null],
])('sends the ticket %s in the subprotocol as %s', (ticket, sent) => {
  // A null ticket leaves only `binary`. Just one leading prefix is removed, so a ticket with two
  // keeps the second.
  const own = sent === null ? [] : [`tolva.ticket.${sent}`];
  expect(screenSubprotocols(ticket)).toEqual(['binary', ...own]);
});
