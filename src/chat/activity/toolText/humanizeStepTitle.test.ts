/*
 * Tests the conversion of technical step titles into labels, with one case or more for each
 * branch: paths, known tools, joined names and plain text.
 */
import { describe, expect, it } from 'vitest';
import { humanizeStepTitle } from './humanizeStepTitle';

describe('a readable step title', () => {
  // 'write ./' has no file name left, so the verb stands alone. 'browser_' consists of nothing but
  // a prefix and is therefore kept whole.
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
    expect(humanizeStepTitle(title, 'en')).toBe(label);
  });

  // An empty title also needs its Russian fallback, because it returns before any table is
  // consulted.
  it('is in Russian for a known tool', () => {
    expect(humanizeStepTitle('bash', 'ru')).toBe('Выполняю команду');
    expect(humanizeStepTitle('', 'ru')).toBe('Рабочий шаг');
  });
});
