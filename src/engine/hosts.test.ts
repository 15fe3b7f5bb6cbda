/*
 * Fixes the borders between private or local hosts and public ones, then checks the narrower
 * loopback test and the search for the desktop bridge. isPublicHost must give the opposite answer
 * for each host in the table.
 */
import { describe, expect, it } from 'vitest';
import { hasDesktopBridge } from './desktopBridge';
import { isLoopbackHost, isPrivateOrLocalHost, isPublicHost } from './hosts';

describe('isPrivateOrLocalHost', () => {
  // Neighbours mark the ends of a range: 172.31 is private and 172.32 is not, febf is inside
  // fe80::/10 and fec0 is outside. Names like 10.example.com must not pass as addresses.
  it.each([
    ['', true],
    [' LOCALHOST ', true],
    ['tolva.localhost', true],
    ['studio.local', true],
    ['[::1]', true],
    ['0.0.0.0', true],
    ['127.8.8.8', true],
    ['10.0.0.1', true],
    ['192.168.1.4', true],
    ['192.169.1.4', false],
    ['172.16.0.1', true],
    ['172.31.255.255', true],
    ['172.32.0.1', false],
    ['169.254.10.10', true],
    ['8.8.8.8', false],
    ['10.0.0', false],
    ['10.example.com', false],
    ['fe80::1', true],
    ['[febf::1]', true],
    ['fec0::1', false],
    ['fd12:3456::1', true],
    ['fc::1', true],
    ['fdmedia.example', false],
    ['2001:db8::1', false],
    ['app.example.com', false],
  ])('%s: %s', (host, expected) => {
    expect(isPrivateOrLocalHost(host)).toBe(expected);
    expect(isPublicHost(host)).toBe(!expected);
  });
});

it.each([
  ['127.0.0.1', true],
  ['LocalHost', true],
  ['[::1]', true],
  ['127.0.0.2', false],
  ['sandbox.localhost', false],
])('isLoopbackHost %s: %s', (host, expected) => {
  expect(isLoopbackHost(host)).toBe(expected);
});

it('finds the desktop bridge under both names', () => {
  expect(hasDesktopBridge({ tolvaDesktop: {} })).toBe(true);
  expect(hasDesktopBridge({ tolvaBridge: {} })).toBe(true);
  expect(hasDesktopBridge({})).toBe(false);
});
