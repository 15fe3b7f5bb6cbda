/*
 * Checks three sets of pure rules behind the settings tabs: which Telegram settings address is
 * accepted, which devices count as microphones, and how the signed-in user is described. The
 * address tests depend on stubbed environment variables, while the others pass all their input as
 * arguments.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { CloudAccountSession, Session } from '../../engine/records/types';
import { hasFullAccess } from '../../engine/session';
import { personTitle } from '../../shell/screens/personTitle';
import { cloudPlan, ownerLetter, ownerName } from './accountFacts';
import { telegramSettingsUrl } from './telegramSettingsUrl';
import { pickMicrophones } from './useMicrophones';

// Removes the stubbed hosts after each test, because the test without a cloud host would otherwise
// still see them.
afterEach(() => vi.unstubAllEnvs());

const main = 'https://cloud.example/app#s=settings';
const test = 'https://test.example/app#s=settings';

// An address must match in full, not just by host. The port and the scheme are part of the origin,
// so changing either gives the default. The user name in "ada@" is not part of the origin, so only
// the comparison of the whole address rejects it. The same holds for a lone "?", which the parsed
// address keeps.
it.each([
  [undefined, main],
  ['', main],
  ['not an address', main],
  [main, main],
  [test, test],
  ['http://test.example/app#s=settings', main],
  ['https://test.example:8443/app#s=settings', main],
  ['https://ada@test.example/app#s=settings', main],
  ['https://test.example/app/#s=settings', main],
  ['https://test.example/app?#s=settings', main],
  ['https://test.example/app?a=1#s=settings', main],
  ['https://test.example/app#s=settings&to=x', main],
  ['https://test.example.evil.example/app#s=settings', main],
  ['javascript:alert(1)', main],
])(
  'uses the settings address %j only on a known cloud host, else the default',
  (candidate, url) => {
    vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
    vi.stubEnv('VITE_TOLVA_CLOUD_TEST_HOST', 'test.example');
    expect(telegramSettingsUrl(candidate)).toBe(url);
  },
);

it('returns no cloud settings address without a cloud host', () => {
  expect(telegramSettingsUrl(main)).toBeNull();
});

it('lists each physical microphone once', () => {
  const device = (deviceId: string, label = '', kind: MediaDeviceKind = 'audioinput') => ({
    deviceId,
    label,
    kind,
  });
  // Only "desk" and "hidden" remain. The aliases, the empty id and the camera are dropped, and of
  // the two "desk" entries the first wins, with its label trimmed.
  const devices = [
    device('default', 'Default'),
    device('communications', 'Calls'),
    device('', ''),
    device('desk', ' Desk '),
    device('desk', 'Desk again'),
    device('camera', 'Camera', 'videoinput'),
    device('hidden'),
  ];
  expect(pickMicrophones(devices)).toEqual([
    { deviceId: 'desk', label: 'Desk' },
    { deviceId: 'hidden', label: '' },
  ]);
});

const session = (label: string, scopes: string[] = []): Session => ({
  kind: 'session',
  id: 's',
  label,
  scopes,
  expiresAt: 0,
});
const cloud = (emailMasked: string | null, tier: string | null) =>
  ({ emailMasked, tier }) as CloudAccountSession;

// An access scope of `admin` gives full access even without a cloud account, while `client` does
// not. A missing tier gives a null plan, and "pro" is shown as "Pro".
it.each([
  [null, null, '', 'T', null, false],
  [{ kind: 'loopback', scopes: ['admin'] } as Session, null, '', 'T', null, true],
  [session(' ёлка'), null, ' ёлка', 'Ё', null, false],
  [session('Phone', ['admin']), cloud('a***@b.example', 'pro'), 'a***@b.example', 'A', 'Pro', true],
  [session('Phone', ['client']), cloud(null, null), 'Phone', 'P', null, false],
])(
  'shows the name, plan and access of the signed-in user: %j, %j',
  (session, cloudSession, name, letter, plan, isFull) => {
    const signIn = { session, cloudSession };
    expect([ownerName(signIn), ownerLetter(signIn), cloudPlan(signIn)]).toEqual([
      name,
      letter,
      plan,
    ]);
    expect(hasFullAccess(signIn)).toBe(isFull);
  },
);

// Without a name, a loopback session and a missing session get different titles, but both get the
// letter "T".
it.each([
  [{ ...session('phone'), name: 'Ada' } as Session, 'Ada', 'P'],
  [{ kind: 'loopback', scopes: [], name: 'Émile' } as Session, 'Émile', 'T'],
  [{ kind: 'loopback', scopes: [] } as Session, 'Tolva owner', 'T'],
  [null, 'Account', 'T'],
])(
  'shows the name of the user, or a generic title, for the session %j',
  (session, title, letter) => {
    const signIn = { session, cloudSession: null };
    expect([personTitle(signIn), ownerLetter(signIn)]).toEqual([title, letter]);
  },
);
