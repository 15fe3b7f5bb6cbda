/*
 * Checks how the inbox button turns a raw count into its badge, accessible name and data
 * attribute, with negative, fractional and NaN counts among the cases.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { InboxButton } from './InboxButton';

afterEach(cleanup);

it.each([
  [0, null, 'Inbox'],
  [-3, null, 'Inbox'],
  [Number.NaN, null, 'Inbox'],
  [0.9, null, 'Inbox'],
  [7, '7', 'Inbox · 7 unread'],
  [10, '9+', 'Inbox · 10 unread'],
])('shows the badge and label for %s new items', (count, badge, name) => {
  render(
    <I18nProvider>
      <InboxButton place="header" count={count} working={false} onClick={() => {}} />
    </I18nProvider>,
  );
  // A string name must match in full, so the label has to say 10 even where the badge says "9+".
  const button = screen.getByRole('button', { name });
  expect(button.querySelector('[data-inbox-badge-r17e]')?.textContent ?? null).toBe(badge);
  expect(button.dataset.inboxCountR17e).toBe(badge ?? '0');
});
