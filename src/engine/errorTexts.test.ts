/*
 * Checks which sentence wins when the code, message and status of an error point to different
 * ones, and what redaction removes from a text or leaves in it. The expected sentences are English
 * although the source texts are Russian, so the cases also depend on translate.
 */
import { expect, it } from 'vitest';
import { EngineError } from './errors';
import { engineErrorText, redactErrorText } from './errorTexts';

// The mail code appears twice because the order of the checks matters: with status 0 the lost
// connection wins, with 502 the code does.
it.each<[string, unknown, string]>([
  [
    'an error code with a general status',
    new EngineError('', 401, 'pairing_code_rejected_r14'),
    'Invalid or expired pairing code.',
  ],
  [
    'a request in offline mode',
    new EngineError('', 0, 'offline_mode', true),
    'No connection to Tolva. Offline,',
  ],
  ['no connection', new EngineError('', 0, undefined, true), 'Cannot reach Tolva.'],
  [
    'a mail error code without a response',
    new EngineError('', 0, 'email_connection_failed'),
    'Cannot reach Tolva.',
  ],
  [
    'a mail connection error',
    new EngineError('', 502, 'email_connection_failed'),
    'The engine could not connect mail.',
  ],
  [
    'a sponsor quota code in the message',
    new EngineError('ERR_SPONSOR_QUOTA_PROTECTED {}', 409, 'other'),
    "The author's subscription protection",
  ],
  [
    'an ended loan of a bot',
    new EngineError('', 409, 'ERR_LEASE_EXPIRED_READONLY'),
    'Your access to this bot has ended.',
  ],
  ['a status with its own text', new EngineError('secret', 413), 'The message is too large.'],
  ['a server error', new EngineError('secret', 503), 'Tolva temporarily cannot'],
  [
    'a status without its own text',
    new EngineError('secret', 418),
    'Could not complete the request.',
  ],
  ['a timeout', new DOMException('', 'AbortError'), 'The response took too long.'],
  ['an unknown error', null, 'Could not complete the request.'],
])('shows the right text for %s', (_, error, start) => {
  expect(engineErrorText(error)).toMatch(new RegExp(`^${start}`));
});

// Eight characters after "sk-" make a key, five do not, and "task-" has no word boundary before
// its "sk". Sixteen times "a1" gives 32 characters, the shortest run that is masked as an id. The
// repeated word is 199 characters long after trimming, so it is cut to 157 and an ellipsis.
it.each([
  ['Key sk-abcd1234 refused', 'Key ••• refused'],
  ['Key sk-abcde refused', 'Key sk-abcde refused'],
  ['task-management is fine', 'task-management is fine'],
  ['Authorization: Bearer abc.def-1\n failed', 'Authorization: Bearer ••• failed'],
  ['Open  https://x.example/?token=1 now', 'Open ••• now'],
  [`Session ${'a1'.repeat(16)} of KovaBot`, 'Session ••• of Tolva'],
  ['word '.repeat(40), `${'word '.repeat(32).slice(0, 157)}…`],
  [undefined, ''],
])('redacts %j', (text, shown) => {
  expect(redactErrorText(text)).toBe(shown);
});
