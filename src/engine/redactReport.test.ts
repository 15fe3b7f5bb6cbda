/*
 * Checks the exact output of `redactReport`, including a text with a date, a version and a row
 * count that must stay unchanged.
 */
import { expect, it } from 'vitest';
import { redactReport } from './redactReport';

it.each([
  ['Write to anna.b+x@mail.example.org now', 'Write to [email] now'],
  ['Authorization: Bearer abc.def-123', 'Authorization: Bearer [secret]'],
  ['password = "hunter 2", then', 'password = [secret] 2", then'],
  ['Мой пароль: qwerty', 'Мой пароль: [secret]'],
  ['with sk-proj_abcdef123456 set', 'with [secret] set'],
  ['session 0f8fad5b-d9cb-469f-a165-70867728950e-aa', 'session [secret]'],
  ['call +49 (30) 1234-5678 or 0301234567', 'call [phone] or [phone]'],
  ['at /home/anna/dist/engine/main.js:8:94714', 'at /home/…/dist/engine/main.js:8:94714'],
  [
    '2026-12-24 11:06:09 started, 8.4.6, 200000 rows',
    '2026-12-24 11:06:09 started, 8.4.6, 200000 rows',
  ],
])('removes personal data and secrets from %s', (text, scrubbed) => {
  expect(redactReport(text)).toBe(scrubbed);
  // In `Мой пароль: [secret]` the marker itself matches as the value, and has to be replaced by
  // the same marker.
  expect(redactReport(scrubbed)).toBe(scrubbed);
});
