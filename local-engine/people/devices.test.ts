import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const readSession = async (cookie: string) =>
  (await tolva.call('GET', '/api/auth/session', undefined, { cookie })).body;

const desktopChrome = 'AppleWebKit/537.36 (KHTML, like Gecko) Chrome/145.0 Safari/537.36';
test.each([
  [`Mozilla/5.0 (Linux; Android 16) ${desktopChrome}`, 'Android', 'Chrome'],
  [`Mozilla/5.0 (Windows NT 10.0) ${desktopChrome} Edg/145.0`, 'Windows', 'Edge'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Safari/604.1', 'iPhone', 'Safari'],
  [`Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${desktopChrome}`, 'macOS', 'Chrome'],
  [`Mozilla/5.0 (X11; Linux x86_64) ${desktopChrome}`, 'Linux', 'Chrome'],
])(
  'the device list reads system and browser from the user agent %s',
  async (agent, os, browser) => {
    const { token } = openSession(tolva.engine, {
      accountId: LOOPBACK_ACCOUNT,
      scopes: ['client'],
      agent,
    });
    const headers = { authorization: `Bearer ${token}` };
    const { body } = await tolva.call('GET', '/api/tolva-devices', undefined, headers);
    const label = `Tolva · ${browser} · ${os}`;
    expect(body).toMatchObject({ devices: [{ os, browser, label }] });
  },
);

async function signIn(email: string, cookie = ''): Promise<string> {
  await tolva.call('POST', '/api/auth/email/start', { email }, { cookie });
  const code = { email, code: tolva.readMailedCode() };
  const answer = await tolva.call('POST', '/api/auth/email/verify', code, { cookie });
  const kept = answer.headers.getSetCookie().map((line) => line.split(';')[0]);
  return kept.join('; ');
}

test('an account has the same name for every sign-in method and device label', async () => {
  const nameOf = async (cookie: string) => (await readSession(cookie)).label;
  const byMail = await signIn('ada@example.org');
  const pairAs = async (label: string, headers = {}) => {
    const { body } = await tolva.call('POST', '/api/auth/pairing', { label }, headers);
    const paired = await tolva.call('POST', '/api/auth/pair', { code: body.code });
    return paired.headers.get('set-cookie') ?? '';
  };
  const byCode = await pairAs('Phone', { cookie: byMail });
  expect([await nameOf(byMail), await nameOf(byCode)]).toEqual(Array(2).fill('ada@example.org'));
  const [one, other] = [await nameOf(await pairAs('Phone')), await nameOf(await pairAs('Tablet'))];
  expect(one).toBe(other);
});

test('signing in again replaces the session of a browser and adds no device to the list', async () => {
  const first = await signIn('ada@example.org');
  const stream = await tolva.stream(undefined, { cookie: first });
  const second = await signIn('ada@example.org', first);
  // The other tabs of this browser lose their event stream when the session ends.
  await expect(stream.next(({ kind }) => kind === 'never')).rejects.toThrow('ended');
  expect(await readSession(second)).toMatchObject({ trustedAt: expect.any(Number) });

  const bob = await signIn('bob@example.org', second);
  for (const ended of [first, second]) {
    expect(await readSession(ended)).toMatchObject({ code: 'signed_out' });
  }
  const again = await signIn('ada@example.org', bob);
  expect(await readSession(again)).toMatchObject({ trustedAt: expect.any(Number) });
  const list = await tolva.call('GET', '/api/tolva-devices', undefined, { cookie: again });
  expect(list.body.devices).toHaveLength(1);
});

test('sets the `Secure` flag of the session cookie only for https pages', async () => {
  const cookieAt = async (origin: string) => {
    const { body } = await tolva.call('POST', '/api/auth/pairing', {});
    const answer = await tolva.call('POST', '/api/auth/pair', { code: body.code }, { origin });
    return answer.headers.get('set-cookie');
  };
  expect(await cookieAt(tolva.url)).not.toContain('Secure');
  expect(await cookieAt(tolva.url.replace('http:', 'https:'))).toContain('; Secure');
});
