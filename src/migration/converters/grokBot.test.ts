/*
 * Checks how an MCP address is changed or rejected: a secret parameter is dropped, while a login
 * or a token-like path gives null.
 */
import { expect, test } from 'vitest';
import { safeMcpUrl } from './grokBot';

// The fourth address is rejected for its 32-character path part, which mixes letters and digits.
test.each([
  ['https://a.example/mcp?token=1&v=2', 'https://a.example/mcp?v=2'],
  ['http://a.example/mcp', null],
  ['https://emma@a.example/mcp', null],
  ['https://a.example/abcdefgh12345678abcdefgh12345678/mcp', null],
  ['no address', null],
])('removes secrets from the MCP address %s, or drops it', (text, expected) => {
  expect(safeMcpUrl(text)).toBe(expected);
});
