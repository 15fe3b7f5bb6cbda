/*
 * Tests HtmlCard through what a user sees: the static frame, the start of the page, the text shown
 * for large HTML and the confirmation of links. The cards are rendered within the real
 * I18nProvider, so the expected texts are the English translations of the Russian keys in the
 * components.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { HtmlArtifact } from '../../engine/records/types';
import { I18nProvider } from '../../i18n/I18nProvider';
import { HtmlCard } from './HtmlCard';

const show = (payload: HtmlArtifact) =>
  render(
    <I18nProvider>
      <HtmlCard payload={payload} />
    </I18nProvider>,
  );
/**
 * Finds the first frame in document order. After a start that is the running page, because the
 * card places it before the static copy that covers it.
 */
const frame = () => document.querySelector('iframe');
const live = '<button onclick="a()">x</button>';

afterEach(cleanup);

// A page without a height gets 240 pixels, and 120 is raised to 160, while 720 stays as it is. The
// empty sandbox attribute applies every restriction, so scripts cannot run in the copy.
test.each([
  [undefined, '240px'],
  [120, '160px'],
  [720, '720px'],
])('renders a page with the height %s in a frame of %s', (height, shown) => {
  show({ html: '<p>x</p>', height });
  expect(frame()?.style.height).toBe(shown);
  expect(frame()?.getAttribute('sandbox')).toBe('');
  expect(screen.queryByText('Run')).toBeNull();
});

// The onclick handler makes the first page runnable, so its button is disabled until the start.
// The second page has nothing to run, and its field stays usable.
test('disables the fields of the static copy only if the page can be started', () => {
  const { unmount } = show({ html: live });
  expect(frame()?.srcdoc).toContain('<button disabled="">');
  unmount();
  show({ html: '<input>' });
  expect(frame()?.srcdoc).toContain('<input>');
});

test('runs the page only after a click on Run', () => {
  show({ html: live, title: 'Trip' });
  expect(frame()?.src).toBe('');
  const head = document.querySelector('header');
  fireEvent.click(within(head as HTMLElement).getByRole('button', { name: 'Run' }));
  expect(frame()?.src).toContain('/canvas.v2.html?origin=');
  expect(screen.queryByText('Run')).toBeNull();
});

test('shows an offline notice when a page is run without a network', () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  show({ html: live });
  fireEvent.click(screen.getByText('Run'));
  expect(screen.getByText(/^You're offline/)).toBeTruthy();
  expect(screen.queryByText(/^Live mode/)).toBeNull();
  // Gives navigator.onLine its real value back for the tests that follow.
  vi.restoreAllMocks();
});

test('shows HTML of more than 100,000 bytes as plain text', () => {
  // The word has 6 characters but 11 bytes in UTF-8. It is repeated 9,090 times, which gives
  // 99,990 bytes, and the 32 of the button bring the sum to 100,022. Counted in characters the
  // page would be far below the limit.
  const word = 'слово ';
  show({ html: live + word.repeat(100_000 / 11) });
  expect(screen.getByText('HTML is too large · safe text')).toBeTruthy();
  expect(document.querySelector('pre')?.textContent).toMatch(/^xслово слово/);
  expect([frame(), screen.queryByText('Run')]).toEqual([null, null]);
});

test('opens a link only after its address is confirmed', () => {
  // The mock keeps the test from opening a real window and records the calls.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  show({ html: '<a href="https://a.b/">x</a>' });
  fireEvent.click(screen.getByText('https://a.b/'));
  fireEvent.click(screen.getByText('Cancel'));
  expect(open).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText('https://a.b/'));
  fireEvent.click(screen.getByText('Open HTTPS link'));
  expect(open).toHaveBeenCalledExactlyOnceWith('https://a.b/', '_blank', 'noopener,noreferrer');
  expect(screen.queryByText('Open HTTPS link')).toBeNull();
});
