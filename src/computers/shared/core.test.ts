// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { auditToCsv, auditToJson, parseAuditRow } from './auditLog';
import { mirrorSurfaceToBinding } from './computerBinding';
import { type ComputerRecord, computerRowTitle, parseComputerList } from './computerRecord';
import { computerStatusBadge, summarizeComputers } from './computerStatus';
import {
  bindComputer,
  loadAuditLog,
  parseEnrollCode,
  putToSleep,
  wakeComputer,
} from './computersApi';

// Restores the globals that a test has stubbed, so that they do not leak into the next one.
afterEach(() => vi.unstubAllGlobals());

/**
 * Gives each entry a valid id and type. The entry is spread last, so a test can override both with
 * invalid values.
 */
const read = (...entries: object[]): ComputerRecord[] =>
  parseComputerList(
    entries.map((entry, index) => ({ computerId: `c${index}`, type: 'cloud_computer', ...entry })),
  ).computers;
/**
 * The cast hides that the result is undefined if the parser drops the entry, so pass only entries
 * with a valid id and type.
 */
const one = (entry: object) => read(entry)[0] as ComputerRecord;

it('ignores invalid computers, and replaces unknown values by defaults', () => {
  // The first three are dropped: an unknown type, an id of 97 characters where 96 are allowed, and
  // an id with a slash.
  const entries = [
    { type: 'toaster' },
    { computerId: 'x'.repeat(97) },
    { computerId: 'a/b' },
    { status: 'melting', capabilities: { liveScreen: 0 } },
    { status: 'takeover' },
  ];
  // Only a literal false turns a capability off, so 0 still gives true. Without a mode in the
  // response, the screen mode follows from the status "takeover".
  expect(read(...entries)).toMatchObject([
    { status: 'error', screenMode: 'BOT_ACTIVE', liveScreen: true },
    { status: 'takeover', screenMode: 'HUMAN_TAKEOVER' },
  ]);
  const items = [{ computerId: 'a', type: 'byo_vps' }];
  expect(parseComputerList({ items }).computers).toHaveLength(1);
  // An empty `computers` array is still an array, so `items` is not consulted.
  expect(parseComputerList({ computers: [], items }).computers).toHaveLength(0);
});

// The doubled prefix needs both rounds of stripping. "KVM-1" is hidden because a hyphen ends the
// technical term, but in "KVMs" a letter follows, so that label stays. The last label is one
// character over the limit of 80.
it.each([
  ['dev-box', 'Cloud computer · dev-box'],
  ['Cloud computer · dev-box', 'Cloud computer · dev-box'],
  ['Cloud computer - Cloud computer · box', 'Cloud computer · box'],
  ['Облачный компьютер', 'Cloud computer'],
  ['https://a.example', 'Cloud computer'],
  ['node 10.0.0.12', 'Cloud computer'],
  ['Slot 3', 'Cloud computer'],
  ['KVM-1', 'Cloud computer'],
  ['KVMs', 'Cloud computer · KVMs'],
  ['x'.repeat(81), 'Cloud computer'],
])('builds the title of a computer with the label %s', (label, title) => {
  expect(computerRowTitle(one({ label }))).toBe(title);
});

it('shows a request for help first, and offers an action for an inactive computer', () => {
  const badge = (entry: object) => computerStatusBadge(one(entry));
  const asking = { status: 'sleeping', screen: { mode: 'HANDOVER_REQUESTED' } };
  // The comparison covers the whole badge, so it would also fail if the sleeping computer still
  // offered "wake".
  expect(badge(asking)).toEqual({ text: 'Needs your help', tone: 'orange', pulse: true });
  expect(badge({ status: 'sleeping' }).action).toBe('wake');
  expect(badge({ status: 'offline' }).action).toBe('reconnect');
  expect(badge({ status: '?' }).action).toBe('recheck');
});

it('summarizes the best computer of each place', () => {
  const computers = read(
    { status: 'sleeping' },
    { type: 'byo_vps', status: 'online', label: 'box' },
    { type: 'personal_bridge', status: 'sleeping' },
  );
  // The server is listed second but wins, because "online" ranks before "sleeping". The cloud
  // group takes in both types.
  expect(summarizeComputers({ computers })).toMatchObject({
    cloud: { text: 'Online', tone: 'green', label: 'box' },
    local: null,
    browser: null,
  });
});

it('reports the codes of failed requests, and a busy computer that sleeps later', async () => {
  const computer = one({ generation: 3 });
  // Each request below uses up one answer, so the order of the calls must match this list.
  const sent = stubFetch(
    { status: 409, body: { code: 'Busy' } },
    { status: 500 },
    { body: { status: 'dancing', estimatedReadyMs: 500_000 } },
    new Error('cut'),
    { status: 403 },
  );
  // The same call gives a result for the 409 and an error for the 500 that follows.
  expect(await putToSleep(computer)).toEqual({ deferred: true });
  await expect(putToSleep(computer)).rejects.toMatchObject({ code: 'unavailable', status: 500 });
  // Neither value is taken over: "dancing" is no known status, and the estimate exceeds the limit
  // of 120,000 ms.
  expect(await wakeComputer(computer)).toEqual({ status: 'booting', estimatedReadyMs: 120_000 });
  // Index 2 is the wake request, after two attempts to sleep. Its id is the prefix and the first
  // 24 hex digits of a UUID without hyphens.
  expect(sent[2]?.headers.get('idempotency-key')).toMatch(/^t21_[\da-f]{24}$/);
  expect(sent[2]?.body).toMatchObject({ generation: 3 });
  // A connection that breaks off has no HTTP status, which is reported as 0.
  await expect(loadAuditLog(computer)).rejects.toMatchObject({ code: 'network', status: 0 });
  const request = { mode: 'auto', accessLevel: 'ask' } as const;
  // The 403 has no code in its body, so the error code must come from the status.
  await expect(bindComputer('auto', request)).rejects.toMatchObject({ code: 'unauthorized' });
});

it('limits the lifetime of an enrollment code to ten minutes', () => {
  // The current time is fixed at 1000 and subtracted again, which leaves the lifetime in
  // milliseconds.
  const life = (answer: object) => parseEnrollCode({ code: 'A', ...answer }, 1000).expiresAt - 1000;
  expect(life({ ttlSec: 3600 })).toBe(600_000);
  expect(life({ ttlSec: 60 })).toBe(60_000);
  // This expiry is before the current time, so it is ignored and the full ten minutes apply.
  expect(life({ expiresAt: 500 })).toBe(600_000);
  expect(() => parseEnrollCode({ token: 'a b' }, 0)).toThrow('invalid_response');
});

it('exports the audit log without secret input and spreadsheet formulas', () => {
  // The zeros check that an id or time of 0 is not taken for a missing one. The last row has only
  // an id and is dropped.
  const rows = [
    { id: 0, at: 0, actor: 'user', summary: 'my password', sensitive: 1 },
    { id: 2, ts: '2026-01-02T00:00:00Z', summary: '=SUM(A1), "now"' },
    { id: 3 },
  ].flatMap((row) => parseAuditRow(row) ?? []);
  // Ids become text, the actor "user" is stored as "human", and a row without an actor is assigned
  // to the bot.
  expect(rows.map(({ id, actor }) => [id, actor])).toEqual([
    ['0', 'human'],
    ['2', 'bot'],
  ]);
  expect(auditToJson(rows)).not.toContain('password');
  // The sensitive summary is replaced by a fixed text. The apostrophe makes a spreadsheet read the
  // formula as text, and the cell is quoted, with its inner quotes doubled, because it contains a
  // comma and quotes.
  expect(auditToCsv(rows).split('\n')).toEqual([
    'id,at,actor,action,summary',
    '0,1970-01-01T00:00:00.000Z,human,step,Скрытый ввод (содержимое не сохраняется)',
    `2,2026-01-02T00:00:00.000Z,bot,step,"'=SUM(A1), ""now"""`,
  ]);
});

it('saves the chosen place at the matching computer', async () => {
  const computers = [
    { computerId: 'old', type: 'cloud_computer', status: 'quarantined' },
    { computerId: 'own', type: 'byo_vps', status: 'online' },
  ];
  // The access level of this binding must reappear in the request below, although the mode
  // changes.
  const activeBinding = { mode: 'auto', computerId: null, accessLevel: 'full_access' };
  const sent = stubFetch({ body: { computers, activeBinding } });
  await mirrorSurfaceToBinding('cloud', 'bot');
  const body = { mode: 'cloud_computer', accessLevel: 'full_access', botId: 'bot' };
  // The online server is chosen over the quarantined cloud computer, although that one comes first
  // and matches the mode by type.
  expect(sent.at(-1)).toMatchObject({ path: '/api/computers/own/binding', body });
  await mirrorSurfaceToBinding('local', 'bot');
  expect(sent.at(-1)?.path).toBe('/api/computers/old/binding');

  const unused = stubFetch({ body: { computers: [] } });
  await mirrorSurfaceToBinding('cloud', 'bot');
  // With no computer to bind, the only request is the one that loads the list.
  expect(unused).toHaveLength(1);
});
