/*
 * Renders `LockedItems` with catalogs of different contents and checks its toggle by the
 * accessible name. The catalog is a store shared by the whole module, so the test fills it
 * directly instead of passing props.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { botCatalog, type CatalogBot, emptyCatalog } from '../../../sharing/privateBots/botCatalog';
import { makeCatalogBot } from '../../../sharing/privateBots/testing/makeCatalogBot';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { LockedItems } from './LockedItems';

afterEach(() => {
  cleanup();
  // Runs after the unmount, so no mounted component reacts to the reset, and the next test starts
  // with an empty catalog.
  botCatalog.set(emptyCatalog);
});

it('shows the number of locked bots, and nothing if there are none', () => {
  const showBots = (available: boolean, ...states: CatalogBot['status'][]) => {
    // The index serves as the ID, so two bots with the same status remain distinct.
    const items = states.map((status, index) =>
      makeCatalogBot({ status, catalogBotId: `${index}` }),
    );
    act(() => botCatalog.set({ available, items }));
    render(inWorkspace(<LockedItems onBeforeOpen={() => {}} />));
  };
  // The active bot needs no code, but `locked` and `pending_confirm` do, which gives the 2 in the
  // name below.
  showBots(true, 'active', 'locked', 'pending_confirm');
  const toggle = screen.getByRole('button', { name: 'Locked bots · 2 Show' });
  fireEvent.click(toggle);
  expect(toggle.getAttribute('aria-expanded')).toBe('true');
  cleanup();
  showBots(false, 'locked', 'locked');
  showBots(true, 'active');
  expect(screen.queryByRole('button')).toBeNull();
});
