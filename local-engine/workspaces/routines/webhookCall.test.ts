/*
 * Checks how event types are read from webhook calls and how the patterns of a webhook select
 * among them. The first tests pass a body and headers through `parseWebhookCall`; the last table
 * gives lists of types straight to `matchesEventTypes`, so its cases need no call to parse.
 */
import { expect, test } from 'vitest';
import { matchesEventTypes, parseWebhookCall } from './webhookCall';

/**
 * The lookup is exact, so the cases write header names in lower case, as the parser asks for them.
 */
const read = (body: string, headers: Record<string, string> = {}) =>
  parseWebhookCall(Buffer.from(body), (name) => headers[name]);

test.each([
  ['a header', '{"type":"other"}', { 'x-event-type': 'order.created' }, ['order.created']],
  [
    'the headers of GitHub',
    '{"action":"opened"}',
    { 'x-github-event': 'issues' },
    ['issues', 'issues.opened'],
  ],
  ['the field “type”', '{"type":"invoice.paid","action":"x"}', {}, ['invoice.paid']],
  ['the field “event”', '{"event":"signup"}', {}, ['signup']],
  ['a call that names none', '{"event":{"type":"deep"}}', {}, []],
  ['a plain text that names none', 'The kettle boils', {}, []],
])('reads the event type of a webhook call from %s', (_, body, headers, types) => {
  expect(read(body, headers).types).toEqual(types);
});

test('reads JSON from the payload field of a form, and rejects binary data', () => {
  const form = new URLSearchParams({ payload: '{"type":"push"}' }).toString();
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  expect(read(form, headers)).toMatchObject({
    ...{ text: '{"type":"push"}', types: ['push'], isJson: true },
  });
  // The byte 0xff never occurs in UTF-8, so the strict decoder throws before the text is parsed as
  // JSON.
  expect(() => parseWebhookCall(Buffer.from([0xff, 0xd8]), () => undefined)).toThrow(
    /JSON or text/,
  );
});

// In `a*a` against `a`, start and end can't share the one letter: 1 - 1 = 0 is below position 1,
// where the start ends.
test.each([
  [[], [], true],
  [['*'], [], true],
  [['order.created'], ['order.created'], true],
  [['order.created'], ['order.created.late'], false],
  [['order.*'], ['order.paid'], true],
  [['order.*'], ['reorder.paid'], false],
  [['*.paid', 'x'], ['order.paid'], true],
  [['a*a'], ['a'], false],
  [['o*r*t'], ['o.r.s.t'], true],
  [['issues.opened'], ['issues', 'issues.opened'], true],
  [['order.*'], [], false],
])('a webhook for the event types %j accepts %j: %s', (eventTypes, types, expected) => {
  expect(matchesEventTypes(eventTypes, { types })).toBe(expected);
});
