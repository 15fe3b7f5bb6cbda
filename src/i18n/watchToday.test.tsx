/*
 * Checks that displayed times follow the calendar day and the time zone. The watcher starts on a
 * fake clock two minutes before midnight, and a memoised component without props reads the
 * language context, so its redraw shows that the watcher's announcement arrived. Afterwards the
 * watcher stops before the real timers return, because its interval belongs to the fake clock.
 */
import { act, render, screen } from '@testing-library/react';
import { memo } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { formatDay, formatTimeOfDay } from './formatTime';
import { I18nProvider, useI18n } from './I18nProvider';
import { watchToday } from './watchToday';

const evening = new Date(2026, 6, 3, 23, 58).getTime();

const MemoisedTime = memo(function MemoisedTime() {
  useI18n();
  return <time>{`${formatDay(evening, Date.now())} ${formatTimeOfDay(evening)}`}</time>;
});

let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers({ now: evening });
  stop = watchToday();
  render(<MemoisedTime />, { wrapper: I18nProvider });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

it('changes "Today" to "Yesterday" at midnight', () => {
  expect(screen.getByText(/^Today 11:58/)).toBeTruthy();
  // Three minutes lead from 23:58 to 00:01, so the check that runs once a minute meets the new
  // date.
  act(() => vi.advanceTimersByTime(3 * 60_000));
  expect(screen.getByText(/^Yesterday 11:58/)).toBeTruthy();
});

it('shows the times of another time zone when the user returns to the page', () => {
  // Sets the zone only as a default, so a zone in the caller's options still wins.
  const inKathmandu = class extends Intl.DateTimeFormat {
    constructor(locale?: string, options?: Intl.DateTimeFormatOptions) {
      super(locale, { timeZone: 'Asia/Kathmandu', ...options });
    }
  };
  vi.stubGlobal('Intl', { DateTimeFormat: inKathmandu });
  act(() => document.dispatchEvent(new Event('visibilitychange')));
  // No other time zone is 45 minutes off the full hour, apart from two on islands.
  expect(screen.getByText(/:43/)).toBeTruthy();
});
