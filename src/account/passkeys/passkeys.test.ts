// @vitest-environment jsdom
import { createHash } from 'node:crypto';
import { expect, it, vi } from 'vitest';
import { createRequestCore } from '../../engine/client/requestCore';
import { stubFetch, stubHangingFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import { confirmWithPasskey } from './confirmWithPasskey';
import { listPasskeys } from './listPasskeys';
import { passkeyBrowserUrl, passkeySupportHere } from './passkeySupport';
import { registerPasskey, rpIdMatchesHost } from './registerPasskey';
import { findStepUpDigest, stepUpActionDigest } from './stepUp';

const client = createRequestCore(() => {});

/** Mocks the browser's passkey API with this response. */
function stubBrowser(answer: () => Promise<unknown>) {
  // The test answers are created from this class, so they are instances of whatever
  // `PublicKeyCredential` is during the test.
  class Passkey {}
  vi.stubGlobal('PublicKeyCredential', Passkey);
  const credentials = { get: vi.fn(answer), create: vi.fn(answer) };
  // This replaces the whole `navigator`, which leaves `credentials` as its only property.
  vi.stubGlobal('navigator', { credentials });
  return { credentials, Passkey };
}
const bytes = (...values: number[]) => new Uint8Array(values).buffer;

// The rows cover the sources of a code in `callPasskeyApi`: `error` when there is no `code`,
// `code` before `error`, the HTTP status when the body has neither, and a request that fails
// without a response.
it.each([
  [{ status: 200, body: { ok: false, error: 'locked' } }, 'locked'],
  [{ status: 403, body: { code: 'refused', error: 'No.' } }, 'refused'],
  [{ status: 500, body: '<html>' }, 'http_500'],
  [new Error('cut'), 'passkey_unavailable'],
])('converts a failed response to an error code: %j', async (answer, code) => {
  stubFetch(answer);
  await expect(listPasskeys(client)).rejects.toMatchObject({ name: 'PasskeyError496', code });
});

it('times out after ten seconds without a response', async () => {
  vi.useFakeTimers();
  stubHangingFetch();
  const request = expect(listPasskeys(client)).rejects.toMatchObject({ code: 'passkey_timeout' });
  // This reaches the limit of `PASSKEY_API_TIMEOUT_MS` exactly, without a real wait.
  await vi.advanceTimersByTimeAsync(10_000);
  await request;
  vi.useRealTimers();
});

it('requires a confirmation only while the account has a valid passkey', async () => {
  // A revoked passkey stays in the list but cannot confirm anything, so it must not cause a
  // confirmation.
  const old = { id: '1', credentialId: '1', revokedAt: '2026-01-01' };
  // The first list has a revoked passkey and an entry that is dropped for lack of a
  // `credentialId`. The second adds a passkey that is not revoked.
  stubFetch(
    { body: { items: [old, { id: 'no credential' }] } },
    { body: { items: [old, { ...old, revokedAt: null }] } },
  );
  const context = { botId: 'b', target: 'full' };
  expect(await findStepUpDigest(client, 'access_all', context)).toBeNull();
  // The digest covers this exact text, so the order of the keys and the absence of spaces matter.
  // A change to either would give a different digest from the engine's.
  const text = '{"action":"access_all","context":{"botId":"b","target":"full"}}';
  // Node computes the expected SHA-256 separately, so the test does not compare
  // `stepUpActionDigest` with itself.
  const digest = createHash('sha256').update(text).digest('hex');
  expect(await findStepUpDigest(client, 'access_all', context)).toBe(digest);
  expect(stepUpActionDigest('login')).not.toBe(digest);
});

it('passes the challenge to the browser and the signed response to the engine', async () => {
  // The answer has the binary fields of a browser credential, which cannot go into JSON until they
  // are encoded as text.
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
  // The engine sends binary values as base64url text: `-_8` stands for the bytes 251 and 255, and
  // `AQ` for the byte 1.
  const options = { challenge: '-_8', allowCredentials: [{ id: 'AQ', type: 'public-key' }] };
  const sent = stubFetch(
    { body: { challengeId: 'c', options: { publicKey: options } } },
    { body: { ok: true, stepUpToken: 't' } },
  );
  expect(await confirmWithPasskey(client, 'access_all', 'd')).toEqual({ stepUpToken: 't' });
  // The `publicKey` wrapper is removed from the engine's answer and the texts are decoded, because
  // the browser accepts only bytes for the challenge and the credential IDs.
  expect(credentials.get).toHaveBeenCalledWith({
    publicKey: {
      challenge: new Uint8Array([251, 255]),
      allowCredentials: [{ id: new Uint8Array([1]), type: 'public-key' }],
    },
  });
  // `challengeId` ties the signed response to the challenge of the first request.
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

// An unknown browser error gets the general code `webauthn_failed`, so callers do not depend on
// browser names.
it.each([
  ['NotAllowedError', 'passkey_cancelled'],
  ['SecurityError', 'passkey_origin_unsupported'],
  ['InvalidStateError', 'passkey_already_registered'],
  ['OddError', 'webauthn_failed'],
])('reports the browser error %s as %s', async (name, code) => {
  stubBrowser(() => Promise.reject(new DOMException('', name)));
  // Without a timeout in the options, the registration kept after a failure expires at once.
  // Otherwise the next row would continue it and send one request fewer.
  const sent = stubFetch({ body: { challengeId: 'c', options: {} } });
  await expect(confirmWithPasskey(client, 'login')).rejects.toMatchObject({ code });
  await expect(registerPasskey(client, 'Laptop')).rejects.toMatchObject({ code });
  expect(sent).toHaveLength(2);
});

it('continues a cancelled registration without a new request until it expires', async () => {
  // The fake clock also drives `Date.now()`, with which the expiry is compared.
  vi.useFakeTimers();
  stubBrowser(() => Promise.reject(new DOMException('', 'NotAllowedError')));
  // The registration expires 60 seconds after the engine's answer.
  const agreed = { body: { challengeId: 'c', options: { timeout: 60_000 } } };
  const sent = stubFetch(agreed, agreed);
  const register = (code: string) =>
    expect(registerPasskey(client, 'A', { code })).rejects.toMatchObject({
      code: 'passkey_cancelled',
    });
  await register('123456');
  vi.advanceTimersByTime(59_000);
  await register('123456');
  // At 59 seconds the kept registration is still valid, so the second attempt opens the prompt
  // without using the code again.
  expect(sent).toHaveLength(1);
  // The clock is now at 61 seconds. The second attempt kept the original expiry rather than
  // starting a new minute, so the third has to send a new request.
  vi.advanceTimersByTime(2000);
  await register('654321');
  expect(sent.map(({ body }) => body)).toEqual([
    { label: 'A', code: '123456' },
    { label: 'A', code: '654321' },
  ]);
  // The next user must not continue the registration either.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  stubFetch({ status: 403, body: { code: 'app_code_needed' } });
  const refusal = { code: 'app_code_needed' };
  // A kept registration would fail with `passkey_cancelled`. The engine's own refusal shows that a
  // new request was sent.
  await expect(registerPasskey(client, 'A')).rejects.toMatchObject(refusal);
  vi.useRealTimers();
});

it('creates no passkey for a domain that does not match the page', async () => {
  stubBrowser(async () => null);
  const sent = stubFetch({ body: { challengeId: 'c', options: { rp: { id: 'tolva.test' } } } });
  const refusal = { code: 'passkey_origin_unsupported' };
  // The known `rpId` is checked before anything is sent, so no request is made and no code is used
  // up.
  await expect(registerPasskey(client, 'A', { rpId: 'a.test' })).rejects.toMatchObject(refusal);
  expect(sent).toHaveLength(0);
  // Without a known `rpId`, the mismatch shows only in the engine's options, and it is found
  // before the browser is asked to create a passkey.
  await expect(registerPasskey(client, 'A')).rejects.toMatchObject(refusal);
  // A subdomain matches only after a dot, which rules out `nottolva.test`. Letter case is ignored,
  // and an unknown host is not treated as a mismatch.
  const hosts = ['tolva.test', 'my.tolva.test', 'nottolva.test', ''];
  expect(hosts.map((host) => rpIdMatchesHost('Tolva.test', host))).toEqual([
    true,
    true,
    false,
    true,
  ]);
});

it.each([
  [
    'http://127.0.0.1:8080/x',
    'localhost',
    ['ip_host', 'rp_mismatch'],
    'http://localhost:8080/#s=security',
  ],
  ['https://[::1]/', '', ['ip_host'], 'https://localhost/#s=security'],
  ['http://my-mac:8080/x?a#b', 'localhost', ['rp_mismatch'], 'http://localhost:8080/x?a#b'],
  ['https://192.168.1.5/', '', ['ip_host'], 'https://cloud.example'],
  [
    'http://192.168.1.5:8080/',
    'localhost',
    ['ip_host', 'rp_mismatch'],
    // On a phone, `localhost` would not lead to the engine.
    'https://cloud.example',
  ],
  ['https://my.cloud.example/', 'cloud.example', [], 'https://cloud.example'],
])(
  'at %s with the passkey domain "%s", finds the problems %o and suggests %s',
  (address, rpId, reasons, url) => {
    // The cloud address comes from this variable, so it must be set before `passkeyBrowserUrl` is
    // called.
    vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
    const location = new URL(address) as unknown as Location;
    const page = { location, navigator: { userAgent: '' } } as Window;
    expect(passkeySupportHere(rpId, page).reasons).toEqual(reasons);
    expect(passkeyBrowserUrl(rpId, location)).toBe(url);
    vi.unstubAllEnvs();
  },
);
