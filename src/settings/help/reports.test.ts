// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { buildReportPayload, reportPlatform, validReportContact } from './reportPayload';
import { fetchPendingCrashes, previewReport, submitReport } from './reports';

/**
 * The outer spaces and the mail address are there to exercise trimming and redaction. Other tests
 * spread this object and change one field.
 */
const input = {
  kind: 'bug' as const,
  description: '  First line\nwrite to me@example.org ',
  contact: '',
  includeTechLogs: true,
  crash: null,
};

it('redacts email addresses in the description, and adds a contact only when given', () => {
  const payload = buildReportPayload(input);
  expect(payload).toMatchObject({
    description: 'First line\nwrite to [email]',
    summary: 'First line',
    severity: 'medium',
  });
  expect(payload).not.toHaveProperty('contactOptIn');
  const answered = buildReportPayload({ ...input, contact: ' me@example.org ' });
  expect(answered.contactOptIn).toBe('me@example.org');
});

// The last address has 60 + 1 + 60 + 3 = 124 characters. Its part before the "@" is within 64, so
// it fails on the total limit of 120 alone.
it.each([
  ['', true],
  ['a@b.co', true],
  ['a@b', false],
  ['a, b@c.de', false],
  [`${'a'.repeat(60)}@${'b'.repeat(60)}.de`, false],
])('the address "%s" is valid: %s', (address, isValid) => {
  expect(validReportContact(address)).toBe(isValid);
});

// The third case matches both the Android and the Linux pattern and so guards their order. These
// objects have no userAgentData, which makes reportPlatform use the platform field.
it.each([
  ['MacIntel', 'Mozilla', 'darwin'],
  ['Win32', 'Mozilla', 'win32'],
  ['Linux armv8l', 'Android 14', 'android'],
  ['', 'Mozilla', 'web'],
])('detects the platform %s with the user agent %s as %s', (platform, userAgent, name) => {
  expect(reportPlatform({ platform, userAgent })).toBe(name);
});

// Each call breaks one condition, and the empty request list shows that these checks run before
// the network is used.
it('sends no report without consent, a description and a valid contact address', async () => {
  const sent = stubFetch({});
  const codes = [
    await submitReport(input, false),
    await submitReport({ ...input, description: ' ' }, true),
    await submitReport({ ...input, contact: 'nobody' }, true),
  ];
  expect(codes.map((result) => !result.ok && result.code)).toEqual([
    'opt_in_required',
    'description_required',
    'invalid_contact',
  ]);
  expect(sent).toHaveLength(0);
});

// The capital letters in 'Rate_Limited' fail the pattern for codes, so the general
// 'report_rejected' comes back, although the same code in lower case passes with status 429. The
// first case also shows that a duplicate counts as success.
it.each([
  [{ body: { ok: true, reportId: 'r-123', deduplicated: true } }, { ok: true, reportId: 'r-123' }],
  [{ body: { ok: false, code: 'Rate_Limited' } }, { ok: false, code: 'report_rejected' }],
  [
    { status: 429, body: { code: 'rate_limited' } },
    { ok: false, code: 'rate_limited' },
  ],
  [
    { status: 404, body: '' },
    { ok: false, code: 'not_available' },
  ],
  [new Error('cut'), { ok: false, code: 'offline' }],
])('returns the outcome of sending a report: %j', async (answer, result) => {
  stubFetch(answer);
  expect(await submitReport(input, true)).toMatchObject(result);
});

// The two stubbed answers are used in order, one for each preview call. The capitals in the log
// line check that the server log is found in any letter case.
it('removes the server log from the preview, and detects that reports are not available', async () => {
  const techLogTail = 'one\nfrom SERVER.LOG\ntwo';
  stubFetch(
    { body: { payload: { techLogTail }, sourcesRead: ['logs/server.log', 'crashes'] } },
    { status: 404 },
  );
  expect(await previewReport(input)).toEqual({ sources: ['crashes'], tail: 'one\ntwo' });
  expect(await previewReport(input)).toBe('not_available');
});

// 'abc' is shorter than eight characters and is skipped without using one of the five places, so
// the result is crash-0000 to crash-0004.
it('lists the first five crashes with a valid id', async () => {
  const ids = ['abc', ...Array.from({ length: 7 }, (_, index) => `crash-000${index}`)];
  stubFetch({ body: { crashes: ids.map((crashId) => ({ crashId, summary: 'a\nb' })) } });
  const crashes = await fetchPendingCrashes();
  expect(crashes.map(({ crashId }) => crashId)).toEqual(ids.slice(1, 6));
  // The line break in the summary becomes a space, and the fields that the response lacks become
  // an empty string or null.
  expect(crashes[0]).toMatchObject({ summary: 'a b', stackTrace: '', buildNumber: null });
});
