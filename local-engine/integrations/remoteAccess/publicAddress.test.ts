/*
 * Pins which configured host wins and how scheme and port follow from it.
 */
import { expect, test } from 'vitest';
import { publicAddress } from './publicAddress';

test.each([
  [['tolva.example.org'], 'https://tolva.example.org'],
  [['192.168.1.5', 'tolva.example.org:444'], 'https://tolva.example.org:444'],
  [['friend.localhost', 'tolva.example.org'], 'https://tolva.example.org'],
  [['friend.localhost', '192.168.1.5'], 'http://192.168.1.5:18899'],
  [['friend.localhost'], 'http://friend.localhost:18899'],
  [['192.168.1.5'], 'http://192.168.1.5:18899'],
  [['192.168.1.5:8080'], 'http://192.168.1.5:8080'],
  [['[fd00::5]'], 'http://[fd00::5]:18899'],
  [[], null],
])('derives the public address from the hosts %j: %s', (hosts, address) => {
  expect(publicAddress(hosts, 18899)).toBe(address);
});
