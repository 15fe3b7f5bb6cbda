// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createSecureStorage } from '../server/secureStorage';
import { createTestNative, type TestResponse } from '../testNative';
import { redeemPairingCode } from './redeemPairingCode';

const [desk, study] = ['https://desk.example.org', 'https://study.example.org'];

async function redeem(answer: TestResponse | Error, origin: string | null) {
  const phone = createTestNative(() => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const storage = createSecureStorage(phone.native.plugin);
  await storage.setServerOrigin(desk);
  const outcome = await redeemPairingCode(phone.native, storage, 'AB12', origin);
  return { outcome, storage, server: await storage.getServerOrigin() };
}

it('switches to the server of the link only together with its credential', async () => {
  const session = { id: 's1', label: 'L'.repeat(200), expiresAt: 7 };
  const body = { token: 'a-long-enough-token', session, environment: {} };
  const { outcome, storage, server } = await redeem({ body }, 'https://STUDY.example.org/x');
  expect(outcome).toEqual({ ok: true });
  expect(server).toBe(study);
  expect(await storage.getDeviceCredential(`${study}:443`)).toBe(body.token);
  expect(await storage.getDeviceCredential(desk)).toBeNull();
  expect(await storage.getSessionMeta(study)).toMatchObject({
    serverName: 'study.example.org',
    deviceLabel: 'L'.repeat(120),
    expiresAt: 7,
  });
});

it('pairs on a page over plain http, where `crypto.randomUUID` is missing', async () => {
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes.fill(1) });
  const body = { token: 'a-long-enough-token', session: {}, environment: {} };
  expect((await redeem({ body }, study)).outcome).toEqual({ ok: true });
  vi.unstubAllGlobals();
});

it.each<[string, TestResponse | Error, string | null, string]>([
  [
    'a pairing code that was already used',
    { status: 401, body: { code: 'pairing_invalid' } },
    study,
    'pairing_invalid',
  ],
  [
    'a response with an invalid error code',
    { status: 400, body: { code: 'call <me>' } },
    study,
    'HTTP_400',
  ],
  ['a response without a token', {}, study, 'HTTP_200'],
  [
    'a response with a short token',
    { body: { token: 'x'.repeat(15) } },
    study,
    'ERR_INVALID_CREDENTIAL',
  ],
  ['a redirect', { status: 302 }, study, 'ERR_PAIRING_REDIRECT_FORBIDDEN'],
  ['a lost connection', new Error('no line: at all'), study, 'ERR_PAIRING_FAILED'],
  ['an untrusted server in the local network', {}, 'https://192.168.1.4', 'ERR_UNTRUSTED_LAN_TLS'],
])('keeps the current server after %s', async (_, answer, origin, error) => {
  const { outcome, server } = await redeem(answer, origin);
  expect(outcome).toEqual({ ok: false, error });
  expect(server).toBe(desk);
});
