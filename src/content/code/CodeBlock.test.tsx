/*
 * Tests the code block together with its lazy toolbar: when highlighting starts, when it is
 * skipped, and what the copy button shows. The highlighter is replaced by a mock that can be
 * counted, and the intersection observer by a class that reports only on request. A test therefore
 * decides itself when a block comes near the screen.
 */
import { act, fireEvent, render, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { CodeBlock, countLines } from './CodeBlock';
import { highlightTokensSeq59 } from './highlightTokens';

// Returns one token per line, with a fixed colour each for the light and the dark theme.
vi.mock('./highlightTokens', () => ({
  highlightTokensSeq59: vi.fn(async (code: string) =>
    code.split('\n').map((line) => [{ c: line, l: '#cf222e', d: '#ff7b72' }]),
  ),
}));

/**
 * Holds one function per observer created in the current test. It is emptied before each test, so
 * that no earlier block is reported again.
 */
let reportNear: (() => void)[] = [];
beforeEach(() => {
  vi.mocked(highlightTokensSeq59).mockClear();
  reportNear = [];
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
        reportNear.push(() => report([{ isIntersecting: true }]));
      }
      /**
       * Observing does nothing, because `scrollNear` triggers the reports by hand.
       */
      observe() {}
      disconnect() {}
    },
  );
});

const element = (code: string, lang: string, open = false) => (
  <I18nProvider>
    <CodeBlock code={code} lang={lang} open={open} />
  </I18nProvider>
);
/**
 * `act` applies the state updates caused by the reports before the test goes on.
 */
const scrollNear = () =>
  act(() => {
    for (const report of reportNear) report();
  });

it('highlights code only when it is near the screen, and reuses the result', async () => {
  // This version never runs its callback, so idle time cannot start the highlighting before
  // `scrollNear` does.
  vi.stubGlobal('requestIdleCallback', () => 0);
  const { container } = render(element('let a\nlet b', 'js'));
  expect(container.querySelector('code')?.textContent).toBe('let a\nlet b');
  expect(highlightTokensSeq59).not.toHaveBeenCalled();

  scrollNear();
  const token = await waitFor(() => {
    const found = container.querySelector<HTMLElement>('.code-tok-seq59');
    if (!found) throw new Error('No colours yet.');
    return found;
  });
  const colours = ['--code-light', '--code-dark'].map((name) => token.style.getPropertyValue(name));
  expect(colours).toEqual(['#cf222e', '#ff7b72']);
  // The line breaks are not part of the tokens, so this checks that they are put back between the
  // lines.
  expect(container.querySelector('code')?.textContent).toBe('let a\nlet b');

  // The second block is already highlighted on its first render, without `scrollNear`. The single
  // call shows that the result is shared between separate components.
  const second = render(element('let a\nlet b', 'js')).container;
  expect(second.querySelector('[data-highlighted="1"]')).not.toBeNull();
  expect(highlightTokensSeq59).toHaveBeenCalledTimes(1);
});

it.each([
  ['a code block that is still being written', 'let c', 'js', true],
  ['an unknown language', 'let c', 'typ', false],
  ['plain text', 'let c', 'txt', false],
  ['code above the length limit', 'x'.repeat(100_001), 'js', false],
])('does not highlight %s', async (_name, code, lang, open) => {
  const { container } = render(element(code, lang, open));
  scrollNear();
  // Waits for pending dynamic imports, because otherwise the checks below could pass simply by
  // running too early.
  await vi.dynamicImportSettled();
  expect(highlightTokensSeq59).not.toHaveBeenCalled();
  expect(container.querySelector('[data-highlighted]')).toBeNull();
});

it('copies its code, and shows when that fails', async () => {
  const writeText = vi.fn();
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  const { container } = render(element('a\n', ''));
  // The toolbar is loaded lazily, so the button is missing right after the first render.
  const button = await waitFor(() => {
    const found = container.querySelector<HTMLElement>('[data-code-copy-seq59]');
    if (!found) throw new Error('No button yet.');
    return found;
  });
  fireEvent.click(button);
  await waitFor(() => expect(button.dataset.codeCopySeq59).toBe('done'));
  expect(writeText).toHaveBeenCalledWith('a\n');

  // Both ways of copying have to fail here, because `execCommand` is tried when the clipboard
  // rejects.
  writeText.mockRejectedValue(new Error('not allowed'));
  document.execCommand = () => false;
  fireEvent.click(button);
  await waitFor(() => expect(button.textContent).toBe("Couldn't copy"));
});

it('counts lines without a final line break', () => {
  // One final line break is dropped before counting: `a\n\n` becomes `a\n`, which has two lines.
  // Empty text is a case of its own, since splitting it would give one line instead of 0.
  expect(['', 'a', 'a\n', 'a\n\n', '\n'].map(countLines)).toEqual([0, 1, 1, 2, 1]);
});
