/*
 * Runs the whole package page against stubbed responses, from picking a setup to the first steps.
 * The stubs are answered in the order of the requests, so each test depends on how many requests
 * the page sends and when. The tests cover the reuse of idempotency keys, the page without a
 * computer, and polling with fake timers.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { onPageEvent } from '../../engine/pageEvents';
import { I18nProvider } from '../../i18n/I18nProvider';
import { parseComputerList } from '../shared/computerRecord';
import { PackageView } from './PackageView';

// The polling test installs fake timers. Left in place, they would stall later tests that wait for
// real time to pass.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Goes through the real parser, so the record has the shape that the components expect. The
 * default of null gives the constant the type that the page accepts.
 */
const [computer = null] = parseComputerList([{ computerId: 'c', type: 'byo_vps' }]).computers;

/**
 * The default applies to a missing argument but not to null, so `show(null)` really renders the
 * page without a computer.
 */
function show(shown = computer) {
  const callbacks = { onOpenScreen: vi.fn(), onOpenFiles: vi.fn(), onSkip: vi.fn() };
  render(
    <I18nProvider>
      <PackageView computer={shown} {...callbacks} />
    </I18nProvider>,
  );
  return callbacks;
}

/**
 * Waits for the button, because the cards appear after the list has been loaded.
 */
const run = (title: string) => screen.findByRole('button', { name: `Start the “${title}” setup` });

it('retries a failed start under the same key, and starts another setup under a new one', async () => {
  // In order: the package status, the package list, two failed starts of the first setup, and the
  // start of the other one.
  const sent = stubFetch(
    { body: {} },
    { body: {} },
    { status: 500 },
    { status: 500 },
    { body: { status: 'failed' } },
  );
  const { onSkip } = show();
  const founder = await run('Founder Chief of Staff 24/7');
  fireEvent.click(founder);
  expect((await screen.findByRole('alert')).textContent).toContain('Retrying is safe');
  fireEvent.click(founder);
  // The alert of the first failure may still be on screen, so the test waits for the fourth
  // request before it looks for an alert again.
  await waitFor(() => expect(sent).toHaveLength(4));
  await screen.findByRole('alert');
  fireEvent.click(await run('Concierge & Watchdog 24/7'));
  await screen.findByText('The setup is not fully in place');
  // Skips the status and the list, so that the three start requests remain.
  const [first, second, other] = sent.slice(2).map(({ headers }) => headers.get('idempotency-key'));
  expect(first).toMatch(/^pkg_[\da-f]+$/);
  expect(second).toBe(first);
  expect(other).not.toBe(first);

  const press = (name: string) => {
    const button = screen.getByRole('button', { name });
    // `fireEvent.click` does not move the focus as a real click does, so the button is focused by
    // hand. The check of the active element below depends on it.
    button.focus();
    fireEvent.click(button);
  };
  press('Pick another setup');
  await run('Founder Chief of Staff 24/7');
  expect(document.activeElement?.className).toBe('seq66-picker');
  press('Keep an empty computer');
  expect(onSkip).toHaveBeenCalledOnce();
});

it('cannot start a setup without a computer, and explains why', async () => {
  // One response is enough: without a computer there is no status to read, so the page requests
  // just the list.
  stubFetch({ body: {} });
  const { onSkip } = show(null);
  expect(await run('Back-Office & Invoice Autopilot')).toHaveProperty('disabled', true);
  expect(screen.getByText(/^First connect a cloud computer/)).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Keep an empty computer' }));
  expect(onSkip).toHaveBeenCalledOnce();
});

it('polls the state of a setup while the page is visible, until it is ready', async () => {
  // Must come before rendering, so that the polling interval is created on the fake clock.
  vi.useFakeTimers();
  const packageId = 'concierge-watchdog';
  const pausedRoutine = { routineId: 'r', name: 'Price watch' };
  const sent = stubFetch(
    { body: { packageId } },
    { body: { packageId, status: 'ready', pausedRoutine } },
  );
  const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const callbacks = show();
  // The interval of 2000 ms fires four times in this span, but the page is hidden, so the initial
  // request remains the only one.
  await advanceTime(9000);
  expect(sent).toHaveLength(1);
  expect(screen.getByRole('heading', { name: /^Setting up/ })).toBeTruthy();
  hidden.mockReturnValue(false);
  // One more tick falls into this span, now on a visible page, and it brings the ready status.
  await advanceTime(2000);
  expect(screen.getByRole('heading', { name: /is ready$/ })).toBeTruthy();
  // Ready ends the polling, so the count stays at two however long the page is open.
  await advanceTime(9000);
  expect(sent).toHaveLength(2);

  fireEvent.click(screen.getByRole('button', { name: 'Resume' }));
  // Moves the clock by nothing, but lets the pending promises of the click settle inside `act`.
  await advanceTime(0);
  expect(sent[2]?.path).toBe('/api/computers/c/package/routines/r/resume');
  expect(screen.queryByText(/We paused one routine/)).toBeNull();
  expect(screen.getByText('The routine is running again')).toBeTruthy();

  const opened = vi.fn();
  const end = onPageEvent('tolva:open-apps-589', opened);
  fireEvent.click(screen.getByRole('button', { name: 'Connect' }));
  expect(opened).toHaveBeenCalledOnce();
  end();
  // Pressing a step's button marks that step alone. The marks in the layer rows are hidden from
  // assistive technology and have no such label.
  expect(screen.getAllByLabelText('Done')).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'Open folder' }));
  // The page adds the computer to the callback, although the checklist itself calls it without
  // arguments.
  expect(callbacks.onOpenFiles).toHaveBeenCalledWith(computer);
});
