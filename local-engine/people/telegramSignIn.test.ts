/*
 * Exercises Telegram sign-in over HTTP against an engine that is started anew for each test, apart
 * from the table that checks launch data directly. A Mini App opened by an unlinked user gets a
 * link code, a signed-in device sends that code back, and the next opening gets a session cookie.
 * Calls with neither a forwarded address nor credentials act as the owner at the engine's
 * computer, while `remoteHeaders` make a call need a session of its own. Opening the app again
 * while unlinked replaces the user's waiting code, so the order of openings matters.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TestEngine } from '../testEngine';
import { LOOPBACK_ACCOUNT, openSession } from './sessions';
import { readLaunch } from './telegramLaunch';
import { createLaunchData, testBotToken } from './testTelegram';
import { TestVisitor } from './testVisitor';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start({ telegramBot: testBotToken });
});
afterEach(() => tolva.remove());

const email = 'ada@example.test';
const remoteHeaders = { 'x-forwarded-for': '192.0.2.7' };
/**
 * Moves the engine's clock instead of waiting: 11 minutes become 660,000 ms, past the 600,000 ms
 * that a link code lives.
 */
const advanceMinutes = (count: number) =>
  tolva.call('POST', '/__control', { do: 'advance', ms: count * 60_000 });
const openMiniApp = (initData = createLaunchData()) =>
  tolva.call('POST', '/api/auth/telegram-miniapp', { initData }, remoteHeaders);
const linkAccount = (linkCode: unknown, headers = {}) =>
  tolva.call('POST', '/api/auth/telegram-miniapp/link/complete', { linkCode }, headers);
const previewLink = (linkCode: unknown, headers = {}) =>
  tolva.call('POST', '/api/auth/telegram-miniapp/link/preview', { linkCode }, headers);
const cookieOf = ({ headers }: { headers: Headers }) => headers.get('set-cookie') ?? '';
/**
 * The remote address leaves the cookie as the only proof of sign-in, so a revoked session shows as
 * 401.
 */
const readSession = (cookie: string) =>
  tolva.call('GET', '/api/auth/session', undefined, { ...remoteHeaders, cookie });

// Launch data that another program has signed as Telegram's documentation describes.
const signed =
  'query_id=AAE&user=%7B%22id%22%3A42%2C%22first_name%22%3A%22%D0%90%D0%BD%D0%BD%D0%B0%22%2C%22username%22%3A%22anna%22%7D&auth_date=1700000000&signature=x_y-z&start_param=tasks&hash=a635cc07679f8ac3df938193afb85ded39c657b35f92cab5f2a939d5fc23405d';
/**
 * The `auth_date` of the sample in milliseconds, so an age of 0 in the table means the moment of
 * signing.
 */
const signedAt = 1_700_000_000_000;
const day = 24 * 3600_000;

// At exactly one day the data has already expired, because 86,400,000 < 86,400,000 is false. The
// non-ASCII row still has 64 characters but 65 bytes, so lengths must be compared in bytes before
// `timingSafeEqual`, which throws when they differ.
it.each([
  ['without changes', signed, testBotToken, 0, { id: '42', username: 'anna', firstName: 'Анна' }],
  ['with a field changed', signed.replace('%3A42', '%3A43'), testBotToken, 0, null],
  ['with a field added', `a=1&${signed}`, testBotToken, 0, null],
  ['for another bot', signed, '1:other', 0, null],
  ['that is a day old', signed, testBotToken, day, null],
  ['with a non-ASCII signature', signed.replace(/hash=./, 'hash=%C3%A9'), testBotToken, 0, null],
  ['without a signature', signed.replace(/&hash.*/, ''), testBotToken, 0, null],
  ['that is empty', '', testBotToken, 0, null],
])('validates Telegram launch data %s', (_, data, bot, age, user) => {
  expect(readLaunch(data, bot, signedAt + age)).toEqual(user);
});

it('signs in from Telegram after a signed-in device has linked the Telegram account', async () => {
  const first = await openMiniApp();
  expect(first.body).toMatchObject({ status: 'link_required', protocolVersion: 'tma_bridge_v1' });
  expect(cookieOf(first)).toBe('');
  const { linkCode } = first.body;
  expect((await linkAccount(linkCode, remoteHeaders)).status).toBe(401);
  expect((await linkAccount('ABCD-EFGH-JKMN')).status).toBe(404);
  expect((await linkAccount(linkCode)).status).toBe(200);
  // The response was lost, and the page repeats the request.
  expect((await linkAccount(linkCode)).status).toBe(200);

  const cookie = cookieOf(await openMiniApp());
  // A Mini App can run in a frame of another site, where a cookie needs `SameSite=None`, which
  // browsers accept only together with `Secure`.
  expect(cookie).toMatch(/HttpOnly; SameSite=None; Secure; Partitioned/);
  const { body } = await readSession(cookie);
  // Linking does not confirm the new device: no earlier session of this Telegram user was trusted.
  expect(body).toMatchObject({ authenticated: true, trustedAt: null });
  const devices = await tolva.call('GET', '/api/tolva-devices');
  expect(devices.body).toMatchObject({ devices: [{ label: 'Telegram · @anna' }] });
  expect((await openMiniApp(createLaunchData({ id: 43 }))).body.status).toBe('link_required');

  // Removing the device also removes the link to Telegram.
  await tolva.call('POST', `/api/tolva-devices/${body.id}/revoke`, {});
  expect((await readSession(cookie)).status).toBe(401);
  expect((await openMiniApp()).body.status).toBe('link_required');
});

it.each([
  [{}, { username: 'anna', firstName: 'Anna' }, '@anna'],
  [{ username: '', firstName: '@anna' }, { username: '', firstName: '@anna' }, '“@anna”'],
  [
    { username: '', firstName: '\u202enna@\u2028\n(Ann)' },
    { username: '', firstName: 'nna@ (Ann)' },
    '“nna@ (Ann)”',
  ],
])('tells whose Telegram account a code links: %j', async (user, account, label) => {
  const { linkCode } = (await openMiniApp(createLaunchData(user))).body;
  expect((await previewLink(linkCode, remoteHeaders)).status).toBe(401);
  expect((await previewLink(linkCode)).body).toEqual(account);
  // The preview alone links nothing.
  expect((await openMiniApp(createLaunchData(user))).body.status).toBe('link_required');
  // The opening just above has replaced the first code, so the link needs a fresh one.
  await linkAccount((await openMiniApp(createLaunchData(user))).body.linkCode);
  await openMiniApp(createLaunchData(user));
  const devices = await tolva.call('GET', '/api/tolva-devices');
  expect(devices.body).toMatchObject({ devices: [{ label: `Telegram · ${label}` }] });
});

it('limits wrong link codes, whether they are only looked up or used', async () => {
  const { linkCode } = (await openMiniApp()).body;
  const wrong = Array.from({ length: 20 }, (_, index) => `ABCD-EFGH-JK${index + 10}`);
  // Even positions try to link and odd ones only preview, ten each, so the limit of 20 is reached
  // only if both share one count.
  for (const [index, code] of wrong.entries())
    expect((await (index % 2 ? previewLink : linkAccount)(code)).status).toBe(404);
  expect((await previewLink('ABCD-EFGH-JKMN')).body.code).toBe('too_many_tries');
  expect((await linkAccount('ABCD-EFGH-JKMN')).body.code).toBe('too_many_tries');
  // The right code still opens after the limit, so wrong guesses from a shared address cannot shut
  // out its holder.
  expect((await previewLink(linkCode)).body.username).toBe('anna');
});

it('Telegram gets no more rights than the device that linked it, and is confirmed only once', async () => {
  // The phone is opened as trusted because an unconfirmed device may not link, and has only the
  // `client` scope, which the link must carry over.
  const phone = { accountId: LOOPBACK_ACCOUNT, scopes: ['client'], agent: '', isTrusted: true };
  const headers = { authorization: `Bearer ${openSession(tolva.engine, phone).token}` };
  await linkAccount((await openMiniApp()).body.linkCode, headers);
  const { body } = await readSession(cookieOf(await openMiniApp()));
  expect(body).toMatchObject({ scopes: ['client'], trustedAt: null });
  await tolva.call('POST', `/api/tolva-devices/${body.id}/confirm`, { confirmed: true });
  // The confirmation belongs to the earlier session, and a new one inherits it because a trusted
  // session with the same Telegram id and account exists.
  const again = await readSession(cookieOf(await openMiniApp()));
  expect(again.body.trustedAt).toEqual(expect.any(Number));
});

it.each([
  ['is still signed in', async () => {}],
  ['has signed in again', (laptop: TestVisitor) => laptop.signIn(email)],
  [
    'has signed out and in again',
    async (laptop: TestVisitor) => {
      await laptop.post('auth/logout');
      await laptop.signIn(email);
    },
  ],
])('removing a device that %s also removes the Telegram link that it has made', async (_, act) => {
  const [laptop, phone] = [new TestVisitor(tolva), new TestVisitor(tolva)];
  await laptop.signIn(email);
  await phone.signIn(email);
  const link = async (visitor: TestVisitor, id: number) => {
    const { linkCode } = (await openMiniApp(createLaunchData({ id }))).body;
    await visitor.post('auth/telegram-miniapp/link/complete', { linkCode });
  };
  const readStatus = async (id: number) =>
    (await openMiniApp(createLaunchData({ id }))).body.status;
  await link(laptop, 42);
  // The laptop, as the account's first device, is confirmed already. The phone is the second and
  // must be confirmed before it can link user 43.
  await laptop.post(`tolva-devices/${await phone.id()}/confirm`, { confirmed: true });
  await link(phone, 43);
  await act(laptop);
  expect(await readStatus(42)).toBe('ok');
  // `laptop.id()` is read after `act`, so this removes the laptop's current session, which may not
  // be the one that made the link.
  await phone.post(`tolva-devices/${await laptop.id()}/revoke`);
  expect(await readStatus(42)).toBe('link_required');
  // The phone made this link itself, so removing the laptop must leave it alone.
  expect(await readStatus(43)).toBe('ok');
});

it('a Telegram device that has signed in by a code since does not return after its removal', async () => {
  await linkAccount((await openMiniApp()).body.linkCode);
  const cookie = cookieOf(await openMiniApp());
  const pairing = await tolva.call('POST', '/api/auth/pairing', {});
  const { code } = pairing.body;
  // Pairing with the Telegram cookie puts a new session in the place of the old one. Removing that
  // new session must still remove the link, or the next opening would sign in again.
  const again = await tolva.call('POST', '/api/auth/pair', { code }, { ...remoteHeaders, cookie });
  await tolva.call('POST', `/api/tolva-devices/${again.body.id}/revoke`, {});
  expect((await openMiniApp()).body.status).toBe('link_required');
});

it('signing out all other devices also removes a Telegram link that was never used', async () => {
  // The app is not opened again after this, so the link has no session of its own in the device
  // list.
  await linkAccount((await openMiniApp()).body.linkCode);
  await tolva.call('POST', '/api/tolva-devices/revoke-others', {});
  expect((await openMiniApp()).body.status).toBe('link_required');
});

it('a Telegram link code expires after ten minutes, or when the next one is issued', async () => {
  const { linkCode } = (await openMiniApp()).body;
  const next = await openMiniApp();
  expect((await linkAccount(linkCode)).status).toBe(404);
  await advanceMinutes(11);
  // An expired code stays known until another link is started, hence 410 here and 404 for the
  // replaced one.
  expect((await linkAccount(next.body.linkCode)).status).toBe(410);
});

it('without a Telegram bot, rejects Telegram sign-ins and embedding in Telegram', async () => {
  const readFramePolicy = async () => {
    writeFileSync(join(tolva.folder, 'index.html'), 'the page');
    return (await tolva.call('GET', '/')).headers.get('content-security-policy');
  };
  expect(await readFramePolicy()).toMatch(/^frame-ancestors 'self' https:\/\/web\.telegram\.org /);
  // The helper reads `tolva` when called, so it then writes its page into the new engine's folder,
  // and `afterEach` removes that engine.
  await tolva.remove();
  tolva = await TestEngine.start();
  expect(await readFramePolicy()).toBe("frame-ancestors 'self'");
  expect((await openMiniApp()).status).toBe(501);
  expect((await linkAccount('ABCD-EFGH-JKMN')).status).toBe(501);
});
