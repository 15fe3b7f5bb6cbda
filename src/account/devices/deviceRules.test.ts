/*
 * Checks the rules behind the devices page: status texts, who may confirm a device, which pairing
 * links are offered, and which place asks about a new device. Most tests pass plain objects to
 * pure functions. The slot test instead changes a store shared by the whole module, so its device
 * id keeps its state after the test.
 */
import { expect, it } from 'vitest';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { Device } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import { type CompanionState, companionBridge, phonePairingLink, shownProblem } from './companion';
import { canConfirmDevices, deviceStatusLine } from './deviceRules';
import { activeNewDeviceSlot, dismissNewDevice, registerSlot } from './newDeviceSlots';
import { getPairingCodeLink } from './pairingCodeLink';
import { findPairingLink } from './pairingModes';

/**
 * Month 11 is December. Starting at noon keeps a time a few minutes earlier on the same calendar
 * day.
 */
const now = new Date(2026, 11, 24, 12).getTime();
const minutes = (count: number) => now - count * 60_000;
/**
 * By default the device is a confirmed admin, seen just now and not the current one. Each test
 * overrides only the fields it is about.
 */
const device = (fields: Partial<Device>): Device => ({
  id: 'one',
  label: 'Tolva',
  scopes: ['admin', 'client'],
  lastSeenAt: now,
  expiresAt: now,
  current: false,
  ...fields,
});

// The rows sit on both sides of the 10-minute window: 9 minutes ago is online, 11 minutes ago
// shows the date. The phone is recognized once by `os` and once by `platform`.
it.each<[Partial<Device>, string]>([
  [{ current: true }, 'This device'],
  [{ os: 'iOS', lastSeenAt: minutes(9) }, 'Phone · Online'],
  [{ platform: 'Android', lastSeenAt: minutes(9) }, 'Phone · Online'],
  [{ os: 'macOS', lastSeenAt: minutes(11) }, 'Computer · Last seen Dec 24, 2026'],
])('describes the type and the last activity of a device: %j', (fields, text) => {
  expect(deviceStatusLine(device(fields), now)).toContain(text);
});

it('only an admin device that is not new can confirm a new device', () => {
  const stranger = device({ id: 'new', isNew: true });
  // No entry is the current device here, which stands for the owner at the engine's own computer,
  // so confirming is allowed.
  expect(canConfirmDevices([stranger])).toBe(true);
  expect(canConfirmDevices([device({ current: true }), stranger])).toBe(true);
  expect(canConfirmDevices([{ ...stranger, current: true }])).toBe(false);
  // This device is confirmed but lacks the admin scope, and that alone is enough to refuse.
  const chatting = device({ current: true, scopes: ['client'] });
  expect(canConfirmDevices([chatting, stranger])).toBe(false);
});

const share = (tailnetShare: CompanionState['tailnetShare']): CompanionState => ({ tailnetShare });
const origin = 'https://studio.tail1a2b.ts.net';

// Each row that expects null breaks just one condition of the valid first row, so a failure points
// to the check that was lost.
it.each<[string, CompanionState, string | null]>([
  ['a working HTTPS share', share({ on: true, https: true, origin }), `${origin}/pair#code=AB-1`],
  ['a share that is switched off', share({ on: false, https: true, origin }), null],
  ['a share without HTTPS', share({ on: true, https: false, origin }), null],
  ['an HTTP address', share({ on: true, https: true, origin: 'http://studio.a.ts.net' }), null],
  [
    'an address outside the ts.net domain',
    share({ on: true, https: true, origin: 'https://ts.net.evil.test' }),
    null,
  ],
  [
    'an address with a user name',
    share({ on: true, https: true, origin: 'https://me@studio.a.ts.net' }),
    null,
  ],
  ['a share without an address', share({ on: true, https: true }), null],
])('creates a tailnet link for phones only from a valid share: %s', (_, state, link) => {
  // The spaces around the code must be trimmed before it goes into the link.
  expect(phonePairingLink(state, ' AB-1 ')).toBe(link);
});

it('shows a known problem only while sharing is on, and an unknown one as it is', () => {
  expect(shownProblem({ tailnetShare: { on: false, problem: 'magicdns' } })).toBeNull();
  expect(shownProblem({ tailnetShare: { on: true, problem: 'magicdns' } })).toContain('MagicDNS');
  // This code has no text of its own, so it is returned unchanged. It also shows without any
  // share, unlike the problem of the share itself.
  expect(shownProblem({ tailscaleProblem: 'solar-flare' })).toBe('solar-flare');
});

it('ignores a desktop bridge that is incomplete or throws an error', () => {
  const whole = { state() {}, pairing() {}, revoke() {}, keepAwake() {} };
  const pageWith = (companion: object) => ({ tolvaBridge: { companion } });
  // `toBe` requires the very same object, not a copy with the same methods.
  expect(companionBridge(pageWith(whole))).toBe(whole);
  expect(companionBridge(pageWith({ ...whole, keepAwake: undefined }))).toBeNull();
  expect(companionBridge({})).toBeNull();
  // The getter throws as soon as the property is read, so the read itself has to happen inside the
  // `try` block.
  const broken = Object.defineProperty({}, 'tolvaBridge', {
    get() {
      throw new Error('gone');
    },
  });
  expect(companionBridge(broken)).toBeNull();
});

it('creates no phone link to an address that only this computer can open', () => {
  // Passing false for `isCloud` keeps the result independent of the host and makes the address
  // check apply.
  const link = (url: string | null) => getPairingCodeLink({ code: 'AB', url }, false);
  expect(link('http://127.0.0.1:18899/pair#code=AB')).toBeNull();
  expect(link(null)).toBeNull();
  expect(link('http://192.168.1.5:18899/pair#code=AB')).toContain('192.168.1.5');
});

it('uses another available address if the selected one is off', () => {
  // None of these states has a Tailscale share, so the selected mode gives no link and the search
  // goes on to Wi‑Fi, then to the computer's own address.
  const link = (state: CompanionState) => findPairingLink('tailscale', state, 'AB');
  const routes = { wifi: { on: true, origin: 'http://192.168.1.5:1' } };
  expect(link({ routes })).toBe('http://192.168.1.5:1/pair#code=AB');
  expect(link({ ownOrigin: 'https://tolva.example.org' })).toContain('https://tolva.example.org');
  expect(link({})).toBeNull();
  // Browsers resolve `*.localhost` to their own computer, so a phone cannot use this address.
  const ownOrigin = 'http://friend.localhost:18899';
  // With the local address rejected and no Wi‑Fi route, no mode is left.
  expect(link({ ownOrigin })).toBeNull();
  expect(link({ ownOrigin, routes })).toContain('192.168.1.5');
});

it('asks about a new device only in the most important place, and not after it was dismissed', () => {
  const leaveChat = registerSlot('d', { name: 'chat', priority: 1 });
  const leaveSettings = registerSlot('d', { name: 'settings', priority: 2 });
  expect(activeNewDeviceSlot('d')).toBe('settings');
  leaveSettings();
  expect(activeNewDeviceSlot('d')).toBe('chat');
  // Dismissing counts for the device, not for a slot: the chat slot is still registered, yet
  // nothing may ask any more.
  dismissNewDevice('d');
  expect(activeNewDeviceSlot('d')).toBeNull();
  leaveChat();
});

it.each([
  'Код одноразовый и живёт до 5 минут (сейчас 3). Отозвать — 1 клик.',
  'На устройстве, где вы уже вошли, откройте Настройки → Устройства → Код и QR. Код действует 3 минуты.',
])('states the real lifetime of a pairing code: %s', (text) => {
  // Requiring "now" or "for" before the number skips the "5 minutes" limit in the first text, and
  // the word boundary keeps 3 from matching 30. Changing the lifetime constant without the texts
  // makes this fail.
  expect(translate(text)).toMatch(new RegExp(`(now|for) ${PAIRING_CODE_TTL_MS / 60_000}\\b`));
});
