/*
 * Checks which forms of an `authorization` value `retryWithBearer` sends, using a fake `fetch`
 * that records each header it receives. Both tests send two requests through the same wrapper,
 * because the remembered form only shows in the second.
 */
import { expect, test } from 'vitest';
import { retryWithBearer } from './bearerRetry';

/**
 * A server that accepts exactly one `Authorization` header, and a list of the headers that it
 * received.
 */
function serverWith(accepted: string, refusal = 401) {
  const sent: (string | null)[] = [];
  const send: typeof fetch = async (_, init) => {
    // The first attempt passes a plain object and the retry a `Headers` instance, so both are
    // normalized here.
    const key = new Headers(init?.headers).get('authorization');
    sent.push(key);
    return new Response(null, { status: key === accepted ? 200 : refusal });
  };
  return { sent, send };
}

// In the first row, request one sends the key unchanged, is refused and sends it with "Bearer";
// request two starts with "Bearer", which makes three headers. A value with a space is never
// retried, so the last row stays at 401.
test.each([
  ['sun-42', 'Bearer sun-42', 401, ['sun-42', 'Bearer sun-42', 'Bearer sun-42'], 200],
  ['sun-42', 'Bearer sun-42', 403, ['sun-42', 'Bearer sun-42', 'Bearer sun-42'], 200],
  ['sun-42', 'sun-42', 401, ['sun-42', 'sun-42'], 200],
  ['Basic c3Vu', 'Basic c3Vu', 401, ['Basic c3Vu', 'Basic c3Vu'], 200],
  ['Token old', 'Token new', 401, ['Token old', 'Token old'], 401],
])(
  'sends the key %s to a server that accepts “%s” and refuses others with %i',
  async (typed, accepted, refusal, expected, status) => {
    const { sent, send } = serverWith(accepted, refusal);
    const headers = { authorization: typed };
    const ask = retryWithBearer(send, headers);
    await ask('https://a.example', { headers });
    expect((await ask('https://a.example', { headers })).status).toBe(status);
    expect(sent).toEqual(expected);
  },
);

test('a key that was accepted before is not sent in another form after a refusal', async () => {
  const sent: string[] = [];
  const answers = [200, 403];
  const headers = { Authorization: 'sun-42' };
  const ask = retryWithBearer(async (_, init) => {
    sent.push(new Headers(init?.headers).get('authorization') ?? '');
    return new Response(null, { status: answers.shift() ?? 500 });
  }, headers);
  await ask('https://a.example', { headers });
  expect((await ask('https://a.example', { headers })).status).toBe(403);
  expect(sent).toEqual(['sun-42', 'sun-42']);
});
