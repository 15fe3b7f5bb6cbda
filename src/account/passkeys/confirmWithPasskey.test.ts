// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { confirmWithPasskey } from './confirmWithPasskey';
import { registerPasskey } from './registerPasskey';

const client = createRequestCore(() => {});

/** Mocks the browser's passkey API with this response. */
function stubBrowser(answer: () => Promise<unknown>) {
  // Answers built with `new Passkey()` are instances of the global `PublicKeyCredential`, as real
  // credentials are.
  class Passkey {}
  vi.stubGlobal('PublicKeyCredential', Passkey);
  // Both methods give the same answer, so one stub serves confirmation and registration.
  const credentials = { get: vi.fn(answer), create: vi.fn(answer) };
  vi.stubGlobal('navigator', { credentials });
  return { credentials, Passkey };
}
const bytes = (...values: number[]) => new Uint8Array(values).buffer;

it('passes the challenge to the browser and the signed response to the engine', async () => {
  const { credentials, Passkey } = stubBrowser(async () =>
    Object.assign(new Passkey(), {
      id: '-_8',
      rawId: bytes(251, 255),
      type: 'public-key',
      getClientExtensionResults: () => ({}),
      response: {
        clientDataJSON: bytes(1),
        authenticatorData: bytes(2),
        signature: bytes(3),
        userHandle: null,
      },
    }),
  );
  // `-_8` is base64url for the bytes 251 and 255: their bits split into the groups 62, 63 and 60.
  // The first two are the characters in which base64url differs from plain base64.
  const options = { challenge: '-_8', allowCredentials: [{ id: 'AQ', type: 'public-key' }] };
  // The replies are used in order, first for `/auth/options` and then for `/auth/verify`.
  const sent = stubFetch(
    { body: { challengeId: 'c', options: { publicKey: options } } },
    { body: { ok: true, stepUpToken: 't' } },
  );
  expect(await confirmWithPasskey(client, 'access_all', 'd')).toEqual({ stepUpToken: 't' });
  expect(credentials.get).toHaveBeenCalledWith({
    publicKey: {
      challenge: new Uint8Array([251, 255]),
      allowCredentials: [{ id: new Uint8Array([1]), type: 'public-key' }],
    },
  });
  // The second request repeats the action and digest of the first. The bytes 1, 2 and 3 become
  // `AQ`, `Ag` and `Aw`, without padding.
  expect(sent[1]?.body).toEqual({
    action: 'access_all',
    actionDigest: 'd',
    challengeId: 'c',
    response: {
      id: '-_8',
      rawId: '-_8',
      type: 'public-key',
      clientExtensionResults: {},
      response: {
        clientDataJSON: 'AQ',
        authenticatorData: 'Ag',
        signature: 'Aw',
        userHandle: null,
      },
    },
  });
});

it.each([
  ['NotAllowedError', 'passkey_cancelled'],
  ['SecurityError', 'passkey_origin_unsupported'],
  ['InvalidStateError', 'passkey_already_registered'],
  ['OddError', 'webauthn_failed'],
])('reports the browser error %s as %s', async (name, code) => {
  stubBrowser(() => Promise.reject(new DOMException('', name)));
  // These options have no timeout, so a registration kept after the failed prompt has already
  // expired and the next row cannot continue it.
  const sent = stubFetch({ body: { challengeId: 'c', options: {} } });
  await expect(confirmWithPasskey(client, 'login')).rejects.toMatchObject({ code });
  await expect(registerPasskey(client, 'Laptop')).rejects.toMatchObject({ code });
  // Each call sends only its options request. After the browser's refusal there is nothing to
  // verify.
  expect(sent).toHaveLength(2);
});
