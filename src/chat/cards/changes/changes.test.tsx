/*
 * Covers taking back what a bot changed, from matching journal entries to clicking through the
 * dialogs. The first tests call findTurnEntries directly with times around a fixed turn. The
 * others render a chip or a card on a test engine, replace fetch with prepared replies and check
 * the visible text. Those replies are used up in order, so their number and sequence must follow
 * the requests that the clicks cause.
 */
import { fireEvent, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import type { MessageCard, TurnDigest } from '../../../engine/records/types';
import { TurnChangesChip } from '../TurnChangesChip';
import { createCardEngine, makeCardMessage, renderCard } from '../testCards';
import { UndoChangeCard } from '../UndoChangeCard';
import { findTurnEntries } from './turnChanges';

const end = 1_000_000;
/**
 * The turn lasts from 940,000 to 1,000,000. Two deleted paths plus three truncated ones give the 5
 * files expected below.
 */
const digest: TurnDigest = {
  durationMs: 60_000,
  tools: [],
  at: end,
  memory: [{ path: 'MEMORY.md', kind: 'updated' }],
  files: { changed: [], added: [], deleted: ['a', 'b'], truncated: 3 },
};

// The tolerance of 120,000 ms applies on both sides of the turn. Before it, the 60,000 ms duration
// is added, so the limit is end - 180,000, and one millisecond more fails. An entry without a
// thread id also matches.
it.each([
  [{ at: end + 120_000 }, true],
  [{ at: end + 120_001 }, false],
  [{ at: end - 180_000 }, true],
  [{ at: end - 180_001 }, false],
  [{ threadId: 't' }, true],
  [{ threadId: 'other' }, false],
  [{ path: 'memory/x.md' }, false],
])('recognizes whether a journal entry with %j belongs to the turn: %s', (parts, expected) => {
  const entry = { id: 'e', at: end, path: 'MEMORY.md', kind: 'updated', canRevert: true, ...parts };
  expect(findTurnEntries([entry], makeCardMessage({ digest }), 't')).toHaveLength(Number(expected));
});

it('journal entries during the turn take precedence over those shortly before or after it', () => {
  // The distances to the turn are 5000, 0, 0 and 1 ms. All four are within the tolerance, but only
  // those at the smallest distance, 0, are kept: the second and the third.
  const entries = [end + 5000, end, end - 60_000, end - 60_001].map((at) => ({
    at,
    path: 'MEMORY.md',
  }));
  expect(findTurnEntries(entries, makeCardMessage({ digest }), 't')).toEqual(entries.slice(1, 3));
});

describe('the changes of a turn', () => {
  // Stub fetch before calling this, so that the request for the journal meets the prepared reply.
  const open = () => {
    const engine = createCardEngine();
    const message = makeCardMessage({ digest });
    renderCard(<TurnChangesChip message={message} botId="b" threadId="t" />, engine);
    fireEvent.click(screen.getByRole('button', { name: /^Turn changes/ }));
    return engine;
  };

  it('are counted and listed, even if the memory journal cannot be loaded', async () => {
    stubFetch({ status: 500, body: { error: 'Closed' } });
    open();
    await screen.findByText('Memory journal unavailable: Closed');
    expect(screen.getByText('memory 1 · files 5')).toBeTruthy();
    expect(screen.getAllByText('removed by the bot')).toHaveLength(2);
    expect(screen.getByText('And 3 more paths')).toBeTruthy();
    // Without a journal there is no entry to revert, so the row falls back to this hint.
    expect(screen.getByText('Restore it in the memory editor')).toBeTruthy();
  });

  it('show the changed text of a note, and link to the memory', async () => {
    // The first line has no sign and the last one no text, so both are skipped. In the others the
    // sign and the list mark are removed, while the asterisks inside the text stay.
    const diff = '…\n-- Likes tea.\n+- Likes **green** tea.\n+';
    stubFetch({ body: { entries: [{ id: 'e', at: end, path: 'MEMORY.md', diff }] } });
    open();
    expect((await screen.findByText('Likes **green** tea.')).tagName).toBe('INS');
    expect(screen.getByText('Likes tea.').tagName).toBe('DEL');
    const listener = vi.fn();
    window.addEventListener('tolva:open-memory-590', listener, { once: true });
    fireEvent.click(screen.getByRole('button', { name: 'Open memory' }));
    expect(listener).toHaveBeenCalled();
    expect(screen.queryByRole('dialog')).toBeNull();
  });

  it('show the current text if a change was reverted earlier', async () => {
    const diff = '-Likes tea.\n+Likes cocoa.';
    // The journal itself marks this entry as undone, so the note counts as restored although
    // nothing was reverted in this dialog, and added and removed lines swap.
    const entry = { id: 'e', at: end, path: 'MEMORY.md', diff, isUndone: true };
    stubFetch({ body: { entries: [entry] } });
    open();
    expect((await screen.findByText('Likes tea.')).tagName).toBe('INS');
    expect(screen.getByText('Likes cocoa.').tagName).toBe('DEL');
    expect(screen.getByText('Restored')).toBeTruthy();
  });

  it('are reverted after a confirmation, unless the note has changed since', async () => {
    // Both entries fall within the turn, so restoring the note must revert both, the newest first.
    const entries = [
      { id: 'e', at: end, path: 'MEMORY.md', canRevert: true, diff: '+Likes tea.' },
      { id: 'earlier', at: end - 1, path: 'MEMORY.md' },
    ];
    // The replies serve the journal, the refused revert and the two successful ones.
    const sent = stubFetch({ body: { entries } }, { status: 409 }, {}, {});
    const engine = open();
    const restore = async () => {
      fireEvent.click(await screen.findByText('Restore as it was'));
      fireEvent.click(screen.getByText('Yes, restore'));
    };
    await restore();
    await screen.findByText(/^The note changed after this turn/);
    // The question closes only after the failed revert has returned. Until then the restore button
    // is disabled, and a second click on it would do nothing.
    await vi.waitFor(() => expect(screen.queryByText('Yes, restore')).toBeNull());
    await restore();
    await screen.findByText('Restored');
    expect(engine.setNotice).toHaveBeenCalledWith('Note restored: MEMORY.md');
    expect(screen.getByText('Likes tea.').tagName).toBe('DEL');
    const journal = '/api/bots/b/memory/journal';
    // Skips the journal request and the refused revert. The refusal ended the first attempt before
    // the earlier entry was tried.
    const reverted = sent.slice(2).map(({ path }) => path);
    expect(reverted).toEqual([`${journal}/e/revert`, `${journal}/earlier/revert`]);
  });
});

describe('a change that the bot made on its own', () => {
  const show = (parts: Partial<MessageCard>) => {
    const engine = createCardEngine();
    const base = { title: 'New routine', subtitle: '', options: [], requestId: 'r' };
    const message = makeCardMessage({ card: { ...base, autoApplied: true, ...parts } });
    renderCard(<UndoChangeCard message={message} threadId="t" />, engine);
    return engine;
  };

  it('is undone after a confirmation, and an error says that nothing was undone', async () => {
    // The first request fails without any response, the second succeeds. The dialog stays open
    // after the error, so the second click needs no new 'Undo'.
    stubFetch(new Error('cut'), {});
    const engine = show({ changeKind: 'routineRequest' });
    fireEvent.click(screen.getByRole('button', { name: 'Undo' }));
    fireEvent.click(screen.getByText('Yes, undo'));
    await screen.findByText('No connection to Tolva. Nothing was undone.');
    fireEvent.click(screen.getByText('Yes, undo'));
    await screen.findByText('Cancelled');
    expect(screen.queryByRole('dialog')).toBeNull();
    expect(engine.setNotice).toHaveBeenCalledWith('Change undone: New routine');
  });

  it('cannot be undone twice or without its request id', () => {
    // An explicit undefined replaces the 'r' of the base card, because the parts are spread last.
    show({ requestId: undefined });
    expect(screen.getByRole('button', { name: 'Undo' }).matches(':disabled')).toBe(true);
    show({ undone: true });
    expect(screen.getByText('Cancelled')).toBeTruthy();
  });
});
