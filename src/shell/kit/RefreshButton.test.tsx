/*
 * Checks that overlapping refreshes share one spinner: each click adds a pending promise, and the
 * spinner stays until the last one has settled.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { RefreshButton } from './RefreshButton';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);

it('shows a spinner in the refresh button until all its requests have ended', async () => {
  const requests: (() => void)[] = [];
  show(<RefreshButton onRefresh={() => new Promise<void>((done) => requests.push(done))} />);
  const button = screen.getByRole('button', { name: 'Update' });
  const hasSpinner = () => button.querySelector('.spinner') !== null;
  expect(hasSpinner()).toBe(false);
  fireEvent.click(button);
  fireEvent.click(button);
  // Ending the first of two runs lowers the count in the button from 2 to 1, so the spinner stays.
  await act(async () => requests[0]?.());
  expect(hasSpinner()).toBe(true);
  await act(async () => requests[1]?.());
  expect(hasSpinner()).toBe(false);
});
