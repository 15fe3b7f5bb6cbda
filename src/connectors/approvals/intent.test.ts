import { expect, it } from 'vitest';
import {
  c9Deadline,
  c9ServiceName,
  formatCountdown,
  humanizeKey,
  isOneClickC9,
  parseMutationIntent,
} from './intent';
import { mutationStatusView } from './statusView';
import { makeIntentResponse } from './testing/makeIntentResponse';

const read = (fields: object = {}) => {
  const intent = parseMutationIntent(makeIntentResponse(fields));
  if (!intent) throw new Error('The answer was refused.');
  return intent;
};

it('reads an action from the response of the engine, and rejects invalid ones', () => {
  expect(read({ method: ' post ', remainingMs: 900_000, serviceId: ' ' })).toMatchObject({
    method: 'POST',
    remainingMs: 600_000,
    serviceId: '',
    displayUrl: null,
  });
  expect([-5, undefined, '9'].map((remainingMs) => read({ remainingMs }).remainingMs)).toEqual([
    0, 0, 0,
  ]);
  for (const answer of [null, {}, { intent: [] }, makeIntentResponse({ status: 'done' })]) {
    expect(parseMutationIntent(answer)).toBeNull();
  }
  expect(parseMutationIntent(makeIntentResponse({ intentId: `cmi_${'g'.repeat(32)}` }))).toBeNull();
});

it('calculates the deadline with the clock of this device', () => {
  const intent = read({ remainingMs: 3000, expiresAtMs: 1 });
  expect(c9Deadline(intent, 5_000_000)).toBe(5_003_000);
  expect([3000, 2001, 0, -1, 600_000].map(formatCountdown)).toEqual([
    '00:03',
    '00:03',
    '00:00',
    '00:00',
    '10:00',
  ]);
});

it.each([
  [{}, true],
  [{ method: 'put' }, true],
  [{ normalizedUrl: 'HTTPS://x.example/' }, true],
  [{ method: 'DELETE' }, false],
  [{ normalizedUrl: 'http://x.example/' }, false],
  [{ riskTier: 'financial' }, false],
  [{ riskTier: 'Standard' }, false],
])('decides whether one press can confirm %o: %s', (fields, expected) => {
  expect(isOneClickC9(read(fields))).toBe(expected);
  expect(mutationStatusView(read(fields), false).kind).toBe(expected ? 'pending' : 'unsupported');
});

it('distinguishes pending, expired, uncertain and successful actions', () => {
  const view = (status: string, isExpired = false, isWaiting = false) =>
    mutationStatusView(read({ status }), isExpired, isWaiting);
  expect(view('pending_approval', true)).toEqual(view('expired'));
  expect(view('uncertain')).toMatchObject({ tone: 'warning' });
  expect(view('succeeded', true)).toMatchObject({ tone: 'success' });
  expect(view('approved', true, true)).not.toEqual(view('approved', true));
});

it('shows readable names for services and their actions', () => {
  const catalog = [
    { id: 'todoist-readonly', name: 'Todoist (Read-Only)' },
    { id: 'google-workspace', name: 'Google Workspace' },
  ];
  const names = ['Todoist', 'google-drive', 'my_crm', ''].map((id) => c9ServiceName(id, catalog));
  expect(names).toEqual(['Todoist', 'Google Workspace', 'My crm', 'Service']);
  expect(['pages.createNew', 'send-message:v2', ''].map(humanizeKey)).toEqual([
    'Pages create new',
    'Send message v2',
    '',
  ]);
});
