/*
 * Tests the undoing of a change that was applied without asking: the confirmation, a retry after a
 * lost connection, and the cases where undoing is not possible.
 */
import { fireEvent, screen } from '@testing-library/react';
import { describe, expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { MessageCard } from '../../engine/records/types';
import { createCardEngine, makeCardMessage, renderCard } from './testCards';
import { UndoChangeCard } from './UndoChangeCard';

describe('a change that the bot made on its own', () => {
  // Each test overrides only the card fields that it is about.
  const show = (parts: Partial<MessageCard>) => {
    const engine = createCardEngine();
    const base = { title: 'New routine', subtitle: '', options: [], requestId: 'r' };
    const message = makeCardMessage({ card: { ...base, autoApplied: true, ...parts } });
    renderCard(<UndoChangeCard message={message} threadId="t" />, engine);
    return engine;
  };

  it('is undone after a confirmation, and an error says that nothing was undone', async () => {
    // The first request fails as if the connection broke, and the second succeeds.
    stubFetch(new Error('cut'), {});
    const engine = show({ changeKind: 'routineRequest' });
    fireEvent.click(screen.getByRole('button', { name: 'Undo' }));
    fireEvent.click(screen.getByText('Yes, undo'));
    await screen.findByText('No connection to Tolva. Nothing was undone.');
    // Works without pressing "Undo" again, because a failure leaves the dialog open.
    fireEvent.click(screen.getByText('Yes, undo'));
    await screen.findByText('Cancelled');
    expect(screen.queryByRole('dialog')).toBeNull();
    expect(engine.setNotice).toHaveBeenCalledWith('Change undone: New routine');
  });

  it('cannot be undone twice or without its request id', () => {
    show({ requestId: undefined });
    expect(screen.getByRole('button', { name: 'Undo' }).matches(':disabled')).toBe(true);
    // Adds a second card to the same page. The first still shows its button, so only this one can
    // supply the text.
    show({ undone: true });
    expect(screen.getByText('Cancelled')).toBeTruthy();
  });
});
