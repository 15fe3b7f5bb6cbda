/*
 * Checks which scheme a typed address gets: local hosts get `http`, others `https`, while an
 * existing scheme keeps its letter case and empty input stays empty.
 */
import { expect, it } from 'vitest';
import { addUrlScheme } from './addUrlScheme';

it.each([
  ['localhost:11434/v1', 'http://localhost:11434/v1'],
  [' 192.168.1.5:8000 ', 'http://192.168.1.5:8000'],
  ['[::1]:8000/v1', 'http://[::1]:8000/v1'],
  ['api.example.com/v1', 'https://api.example.com/v1'],
  ['http://api.example.com', 'http://api.example.com'],
  ['HTTPS://api.example.com', 'HTTPS://api.example.com'],
  ['', ''],
])('adds the missing URL scheme to “%s”', (typed, address) => {
  expect(addUrlScheme(typed)).toBe(address);
});
