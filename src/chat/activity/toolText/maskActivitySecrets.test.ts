/*
 * Tests that secrets in free text are masked while the surrounding text survives, that masking
 * stays fast on long input, and that a shortened line is masked as well.
 */
import { describe, expect, it } from 'vitest';
import { maskActivitySecrets, redactActivityText } from './maskActivitySecrets';

describe('masking secrets', () => {
  // The test secrets are assembled at run time, so that secret scanners do not report them.
  const key = (start: string) => `${start}${'a1B2'.repeat(5)}`;
  // Has 32 digits, the smallest length that the pattern for hexadecimal values accepts.
  const hash = '0123456789abcdef'.repeat(2);

  // The last cases guard against masking too much: 123456789 has too few digits for a phone
  // number, and a date at the start of a digit run rules out a phone number.
  it.each([
    ['Authorization: Basic dXNlcjpwYXNz', 'Authorization: ••••'],
    ['a\nset-cookie : id=1; b=2\nc', 'a\nset-cookie: ••••\nc'],
    ['{"password": "a \\" b", "user": "ann"}', '{"password": "••••", "user": "ann"}'],
    ['{"db_password":"x"}', '{"db_password": "••••"}'],
    ['GITHUB_TOKEN=abc curl', 'GITHUB_TOKEN=•••• curl'],
    ['token = "a b", rest', 'token=••••, rest'],
    [`use ${key('sk-')} now`, 'use •••• now'],
    [`use ${key('ghp_')} now`, 'use •••• now'],
    [`use ${key('eyJ')}.x.y now`, 'use •••• now'],
    ['bearer abcdefgh12', 'Bearer ••••'],
    ['https://a.example/?code=42&state=7', 'https://a.example/?code=••••&state=7'],
    [`commit ${hash}`, 'commit ••••'],
    [`data ${'Zm9v+/'.repeat(8)}==`, 'data ••••'],
    ['write to ann.b+c@mail.example.com', 'write to •••@•••'],
    ['call +1 (415) 555-01-99', 'call •••'],
    ['123456789 and 123456789012', '123456789 and •••'],
    ['at 2026-12-21 10:00:00', 'at 2026-12-21 10:00:00'],
    ['ls -la src/chat', 'ls -la src/chat'],
  ])('handles %j', (text, masked) => {
    expect(maskActivitySecrets(text)).toBe(masked);
    // Masking twice must change nothing more, because a text may pass through the function again.
    expect(maskActivitySecrets(masked)).toBe(masked);
  });

  it('is fast for long texts without secrets', () => {
    const start = performance.now();
    // Each run repeats characters on which some pattern can start to match without finishing,
    // which is where backtracking becomes slow.
    for (const run of ['a.', 'token', '1 ', '"\\', 'mcp__a']) {
      maskActivitySecrets(run.repeat(200_000));
    }
    expect(performance.now() - start).toBeLessThan(20_000);
  });

  it('also applies to a shortened line', () => {
    // The masked line has 15 characters. The limit of 14 leaves 13 of them and the ellipsis.
    expect(redactActivityText(' token: abc \n rest ', 14)).toBe('token=•••• re…');
    expect(redactActivityText({ token: 'abc' })).toBe('');
  });
});
