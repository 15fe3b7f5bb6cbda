/*
 * Compares two rules for addresses that receive a key: both accept HTTPS and plain HTTP to this
 * computer, but only the voice service accepts [::1] over HTTP.
 */
import { expect, it } from 'vitest';
import { checkMcpServerUrl, isLocalOrHttpsEndpoint } from './keyAddresses';

// "localhost.example" only begins like a local name.
it.each([
  ['https://a.example/v1/realtime', null, true],
  ['http://localhost:8000', null, true],
  [' http://127.0.0.1/x', null, true],
  ['http://[::1]:9', 'url', true],
  ['http://192.168.1.2', 'url', false],
  ['http://localhost.example', 'url', false],
  ['ws://localhost', 'url', false],
  ['a.example', 'url', false],
  ['http://me:pw@a.example', 'url-credentials', false],
])('%s: an MCP server %s, a voice service %s', (address, problem, isAllowed) => {
  expect(checkMcpServerUrl(address)).toBe(problem);
  expect(isLocalOrHttpsEndpoint(address)).toBe(isAllowed);
});
