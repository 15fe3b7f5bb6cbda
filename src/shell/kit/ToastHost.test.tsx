/*
 * Checks with fake timers that a new toast is not cut short by the timer of the one before, and
 * that pressing its button calls `undo` once and removes it.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { ToastHost, type ToastRequest } from './ToastHost';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
});

it('shows each toast for its full duration', () => {
  show(<ToastHost />);
  const undo = vi.fn();
  const send = (detail: ToastRequest) =>
    act(() => window.dispatchEvent(new CustomEvent('tolva:r20a-toast', { detail })));
  send({ id: 1, text: 'first' });
  wait(2000);
  send({ id: 2, text: 'second', undo });
  // The clock is now at 7900 ms. The first toast's timer would have fired at 3200 ms, and the
  // second toast ends at 2000 + 6000 = 8000 ms.
  wait(5900);
  expect(screen.getByRole('status').textContent).toContain('second');
  fireEvent.click(screen.getByRole('button'));
  expect(undo).toHaveBeenCalledOnce();
  expect(screen.queryByRole('status')).toBeNull();
});
