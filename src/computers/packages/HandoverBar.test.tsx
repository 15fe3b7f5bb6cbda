/*
 * Drives the bar through a failed request and a repeated one. It checks the texts that the user
 * sees and that both requests carry the same idempotency key.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { I18nProvider } from '../../i18n/I18nProvider';
import { HandoverBar } from './HandoverBar';

it('lets a bot continue only once, also when the request is repeated', async () => {
  // The first request breaks off, which allows another try. The second gets a 409, which the bar
  // must show as success, not as an error.
  const sent = stubFetch(new Error('cut'), { status: 409 });
  render(
    <I18nProvider>
      <HandoverBar computerId="c" handoverId="h" />
    </I18nProvider>,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Done, continue' }));
  await screen.findByText('Couldn’t send. Tap again.');
  fireEvent.click(screen.getByRole('button', { name: 'Done, continue' }));
  await screen.findByText('Already continued — the bot is working.');
  expect(screen.getByRole('button', { name: 'What the bot did' })).toBeTruthy();
  const [first, second] = sent.map(({ headers }) => headers.get('idempotency-key'));
  expect(first).toMatch(/^ho_[\da-f]+$/);
  expect(second).toBe(first);
});
