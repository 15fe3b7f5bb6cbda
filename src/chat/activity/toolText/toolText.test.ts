/*
 * Tests the tool text functions together through the folder index, so a missing export fails here
 * too. The groups cover readable titles, masking, permitted names and finally workingStepLabel,
 * which combines the other three: it masks the name, checks it, and makes it readable.
 */
import { describe, expect, it } from 'vitest';
import {
  humanizeStepTitle,
  maskActivitySecrets,
  redactActivityText,
  sanitizeToolName,
  workingStepLabel,
} from './index';

describe('a readable step title', () => {
  // In 'run build ./src' the verb and the path are both dropped, which leaves 'Build'. The title
  // 'constructor' checks that the label lookup does not find a property inherited from Object. The
  // 100 letters are cut to 59 and an ellipsis, 60 characters in total.
  it.each([
    ['Read /etc/hosts', 'Reading hosts'],
    ['edit: src/app/main.c', 'Editing main.c'],
    ['write ./', 'Writing'],
    ['https://a.example/report.pdf?key=1#top', 'Reading report.pdf'],
    ['bash', 'Running a command'],
    ['bash · ls -la', 'Running a command'],
    ['use bash', 'Running a command'],
    ['mcp__github__create_issue', 'Create issue'],
    ['agent_browser_open()', 'Opening a page'],
    ['browser_', 'browser_'],
    ['functions.web-search', 'Searching the web'],
    ['run make test', 'Make test'],
    ['constructor', 'constructor'],
    ['run build ./src', 'Build'],
    ['compare docs/a.md with browser_b', 'compare a.md with b'],
    [' \u0007\n ', 'Working step'],
    [undefined, 'Working step'],
    ['x'.repeat(100), `${'x'.repeat(59)}…`],
  ])('is created from %j', (title, label) => {
    // The language is passed explicitly, so the result does not depend on the current setting.
    expect(humanizeStepTitle(title, 'en')).toBe(label);
  });

  it('is in Russian for a known tool', () => {
    expect(humanizeStepTitle('bash', 'ru')).toBe('Выполняю команду');
    expect(humanizeStepTitle('', 'ru')).toBe('Рабочий шаг');
  });
});

describe('masking secrets', () => {
  // The test secrets are assembled at run time, so that secret scanners do not report them.
  const key = (start: string) => `${start}${'a1B2'.repeat(5)}`;
  const hash = '0123456789abcdef'.repeat(2);

  // The assembled keys add 20 characters to their prefix, well above the 8 that a known token
  // needs. The base64 value has 8 times 6, or 48, characters, where 40 are enough. In the address
  // only the value of 'code' is masked, and 'state' stays readable.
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
    // The masks must not match a later pattern or be wrapped in quotes again.
    expect(maskActivitySecrets(masked)).toBe(masked);
  });

  it('is fast for long texts without secrets', () => {
    const start = performance.now();
    // The longest text has 1.2 million characters, so a pattern with quadratic time would far
    // exceed the limit.
    for (const run of ['a.', 'token', '1 ', '"\\', 'mcp__a']) {
      maskActivitySecrets(run.repeat(200_000));
    }
    expect(performance.now() - start).toBeLessThan(20_000);
  });

  it('also applies to a shortened line', () => {
    expect(redactActivityText(' token: abc \n rest ', 14)).toBe('token=•••• re…');
    // A value that is not a string gives an empty line instead of being converted to text.
    expect(redactActivityText({ token: 'abc' })).toBe('');
  });
});

describe('the name of a tool', () => {
  // Upper and lower case are kept in the result, although the lookup ignores them. A Cyrillic name
  // has no permitted first character, and a number is treated like an empty text.
  it.each([
    ['Bash', 'Bash'],
    ['bash · ls', 'bash'],
    ['session_search', 'session_search'],
    ['web_search · flats', 'web_search'],
    ['mcp__github__search', 'mcp__github__search'],
    ['mcp__github__create_issue', 'tool'],
    ['mcp__unknown__search', 'tool'],
    ['my_api_key_tool', 'tool'],
    ['build12345', 'tool'],
    ['поиск', 'tool'],
    [42, 'tool'],
  ])('%j becomes %s', (value, name) => {
    expect(sanitizeToolName(value)).toBe(name);
  });
});

describe('a running step', () => {
  // The 48 hexadecimal digits are masked first, so no name is left to look up. The name 'tool' is
  // permitted, but it says nothing to a reader and is replaced by the fallback.
  it.each([
    ['bash · ls -la', 'Running a command'],
    ['agent_browser_open: https://a.example', 'Opening a page'],
    ['web_search · flats', 'Searching the web'],
    ['agent_browser_click · Sign in', 'Clicking on the page'],
    ['mcp__unknown__web_search · flats', 'Working step'],
    ['screenshot', 'Taking a screenshot'],
    ['Ищу квартиру', 'Working step'],
    ['Anna asked for something', 'Working step'],
    [`${'0123456789abcdef'.repeat(3)} x`, 'Working step'],
    ['tool · x', 'Working step'],
  ])('%j shows as %s', (title, label) => {
    expect(workingStepLabel({ title }, 'en')).toBe(label);
  });
});
