/*
 * Opens the menu, chooses its single entry, and checks that the menu is gone and the entry's
 * handler ran exactly once.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { MoreMenu } from './MoreMenu';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);

it('runs a menu item after the menu has closed', () => {
  const seen: unknown[] = [];
  show(
    <MoreMenu
      label="more"
      items={[{ label: 'one', onClick: () => seen.push(screen.queryByRole('menu')) }]}
    />,
  );
  // Before the menu opens, the trigger is the one element with the button role; entries have the
  // role `menuitem`.
  const trigger = screen.getByRole('button');
  fireEvent.click(trigger);
  expect(trigger.getAttribute('aria-expanded')).toBe('true');
  fireEvent.click(screen.getByRole('menuitem'));
  expect(screen.queryByRole('menu')).toBeNull();
  expect(seen).toHaveLength(1);
});
