import { expect, test } from 'vitest';
import { matchesEventTypes, parseWebhookCall } from './webhookCall';

const read = (body: string, headers: Record<string, string> = {}) =>
  parseWebhookCall(Buffer.from(body), (name) => headers[name]);

test.each([
  ['a header', '{"type":"other"}', { 'x-event-type': 'order.created' }, ['order.created']],
  ['GitHub', '{"action":"opened"}', { 'x-github-event': 'issues' }, ['issues', 'issues.opened']],
  ['a field', '{"type":"invoice.paid","action":"x"}', {}, ['invoice.paid']],
  ['another field', '{"event":"signup"}', {}, ['signup']],
  ['nobody', '{"event":{"type":"deep"}}', {}, []],
  ['nobody in a plain text', 'The kettle boils', {}, []],
])('reads the event type of a webhook call, given by %s', (_, body, headers, types) => {
  expect(read(body, headers).types).toEqual(types);
});

test('reads JSON from the payload field of a form, and rejects binary data', () => {
  const form = new URLSearchParams({ payload: '{"type":"push"}' }).toString();
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  expect(read(form, headers)).toMatchObject({
    ...{ text: '{"type":"push"}', types: ['push'], isJson: true },
  });
  expect(() => parseWebhookCall(Buffer.from([0xff, 0xd8]), () => undefined)).toThrow(
    /JSON or text/,
  );
});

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
