/*
 * Checks both the redacted text and the number of replacements, and that very long inputs finish
 * in time.
 */
import { expect, it } from 'vitest';
import { redactSecrets } from './redactSecrets';

// The keys are built at runtime, so that secret scanners do not report this file.
const key = (prefix: string) => `${prefix}${'a1B2c3D4'.repeat(4)}`;

// The last column is the number of replacements. `12 34 56 78` fits the shape of a phone number
// but has only 8 digits, fewer than the required 9, so it stays and is not counted.
it.each([
  [
    'password = hunter2, write to ann@example.org',
    'password=[key hidden], write to [email hidden]',
    2,
  ],
  ['{"password": "two words", "n": 1}', '{"password":[key hidden], "n": 1}', 1],
  [
    'OPENAI_API_KEY=abc client-secret: x',
    'OPENAI_API_KEY=[key hidden] client-secret:[key hidden]',
    2,
  ],
  [`use ${key('sk-')} or ${key('ghp_')}.`, 'use [key hidden] or [key hidden].', 2],
  [`${key('AIza')}, ${key('github_pat_')}`, '[key hidden], [key hidden]', 2],
  [`${key('tvh_')}.${key('')}`, '[key hidden]', 1],
  [`Authorization: bearer ${key('')}`, 'Authorization: Bearer [key hidden]', 1],
  ['4111 1111 1111 1111', '[card hidden]', 1],
  ['call 555 123 456', 'call [phone hidden]', 1],
  ['12 34 56 78', '12 34 56 78', 0],
  ['max_tokens: 500 on 2026-12-24, task-force', 'max_tokens: 500 on 2026-12-24, task-force', 0],
])('redacts secrets and personal data in %s', (text, result, masked) => {
  expect(redactSecrets(text)).toEqual({ text: result, masked });
});

it('redacts long repetitive texts without hanging', () => {
  const start = performance.now();
  // Each text repeats one piece that a pattern could start to match at many places; `token_` alone
  // gives 1.2 million characters. The time limit covers all five texts together.
  for (const piece of ['1 ', 'a-', 'token_', 'x@', ' ']) redactSecrets(piece.repeat(200_000));
  expect(performance.now() - start).toBeLessThan(20_000);
});
