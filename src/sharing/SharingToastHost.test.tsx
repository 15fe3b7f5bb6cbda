/*
 * Checks with fake timers that a new toast gets its own 2600 ms instead of the rest of the
 * previous one.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { I18nProvider } from '../i18n/I18nProvider';
import { SharingToastHost, showSharingToast } from './SharingToastHost';

const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);

it('shows each toast for its full duration', () => {
  vi.useFakeTimers();
  show(<SharingToastHost />);
  act(() => showSharingToast('first'));
  act(() => vi.advanceTimersByTime(2000));
  act(() => showSharingToast('second'));
  // At 4500 ms the first toast's time is long over, but the second has been visible for only 2500
  // ms. The next 200 ms take it past its limit.
  act(() => vi.advanceTimersByTime(2500));
  expect(screen.getByText('second')).toBeTruthy();
  act(() => vi.advanceTimersByTime(200));
  expect(screen.queryByText('second')).toBeNull();
});
