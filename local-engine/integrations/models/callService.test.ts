/*
 * Checks that `callService` takes a 403 in JSON as a refused key, but a 403 with a web page as a
 * failed server.
 */
import { expect, test } from 'vitest';
import { callService } from './callService';

test.each([
  ['the page of a proxy', 'text/html; charset=utf-8', 'server_failed'],
  ['the answer of a service', 'application/json', 'key_refused'],
])('the status 403 in %s with the type %s gives the error %s', async (_, type, code) => {
  const send = async () => new Response('{}', { status: 403, headers: { 'content-type': type } });
  await expect(callService('https://service.example', { fetch: send })).rejects.toMatchObject({
    code,
  });
});
