/*
 * Covers the chip that sums up a turn and the dialog behind it: the counts, the shown differences
 * and the restoring of notes. All cases render the same digest and open the dialog through the
 * chip. They differ only in the stubbed responses, of which the first always answers the loading
 * of the memory journal.
 */
import { fireEvent, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { TurnDigest } from '../../engine/records/types';
import { TurnChangesChip } from './TurnChangesChip';
import { createCardEngine, makeCardMessage, renderCard } from './testCards';

/**
 * End of the turn in milliseconds. With a duration of 60,000 the turn starts at 940,000, so a
 * journal entry at end - 1 falls within it.
 */
const end = 1_000_000;
/**
 * One note and five files: two deleted paths that are listed by name, plus three that were cut
 * from the list.
 */
const digest: TurnDigest = {
  durationMs: 60_000,
  tools: [],
  at: end,
  memory: [{ path: 'MEMORY.md', kind: 'updated' }],
  files: { changed: [], added: [], deleted: ['a', 'b'], truncated: 3 },
};

describe('the changes of a turn', () => {
  const open = () => {
    const engine = createCardEngine();
    const message = makeCardMessage({ digest });
    renderCard(<TurnChangesChip message={message} botId="b" threadId="t" />, engine);
    fireEvent.click(screen.getByRole('button', { name: /^Turn changes/ }));
    return engine;
  };

  it('are counted and listed, even if the memory journal cannot be loaded', async () => {
    // Only the journal fails. The counts and paths come from the digest, so they must still
    // appear.
    stubFetch({ status: 500, body: { error: 'Closed' } });
    open();
    await screen.findByText('Memory journal unavailable: Closed');
    expect(screen.getByText('memory 1 · files 5')).toBeTruthy();
    expect(screen.getAllByText('removed by the bot')).toHaveLength(2);
    expect(screen.getByText('And 3 more paths')).toBeTruthy();
    expect(screen.getByText('Restore it in the memory editor')).toBeTruthy();
  });

  it('show the changed text of a note, and link to the memory', async () => {
    // The first character of each line marks it as removed or added. The "- " after it belongs to
    // the note's own list and is not expected in the shown text, and the last line is an empty
    // addition.
    const diff = '…\n-- Likes tea.\n+- Likes **green** tea.\n+';
    stubFetch({ body: { entries: [{ id: 'e', at: end, path: 'MEMORY.md', diff }] } });
    open();
    expect((await screen.findByText('Likes **green** tea.')).tagName).toBe('INS');
    expect(screen.getByText('Likes tea.').tagName).toBe('DEL');
    const listener = vi.fn();
    // Opening the memory is announced as a window event. The listener removes itself after one
    // call, so it cannot affect later tests.
    window.addEventListener('tolva:open-memory-590', listener, { once: true });
    fireEvent.click(screen.getByRole('button', { name: 'Open memory' }));
    expect(listener).toHaveBeenCalled();
    expect(screen.queryByRole('dialog')).toBeNull();
  });

  it('show the current text if a change was reverted earlier', async () => {
    const diff = '-Likes tea.\n+Likes cocoa.';
    // isUndone turns the direction round: the removed line is the current text again and is shown
    // as INS, the added one as DEL.
    const entry = { id: 'e', at: end, path: 'MEMORY.md', diff, isUndone: true };
    stubFetch({ body: { entries: [entry] } });
    open();
    expect((await screen.findByText('Likes tea.')).tagName).toBe('INS');
    expect(screen.getByText('Likes cocoa.').tagName).toBe('DEL');
    expect(screen.getByText('Restored')).toBeTruthy();
  });

  it('are reverted after a confirmation, unless the note has changed since', async () => {
    // Two entries for the same note in one turn. Restoring the note has to revert both.
    const entries = [
      { id: 'e', at: end, path: 'MEMORY.md', canRevert: true, diff: '+Likes tea.' },
      { id: 'earlier', at: end - 1, path: 'MEMORY.md' },
    ];
    // The journal, a refused revert, and then one success for each of the two entries.
    const sent = stubFetch({ body: { entries } }, { status: 409 }, {}, {});
    const engine = open();
    // Each attempt needs both clicks, since the first only asks for confirmation.
    const restore = async () => {
      fireEvent.click(await screen.findByText('Restore as it was'));
      fireEvent.click(screen.getByText('Yes, restore'));
    };
    await restore();
    await screen.findByText(/^The note changed after this turn/);
    // The confirmation has to disappear before the second attempt can start from the first button.
    await vi.waitFor(() => expect(screen.queryByText('Yes, restore')).toBeNull());
    await restore();
    await screen.findByText('Restored');
    expect(engine.setNotice).toHaveBeenCalledWith('Note restored: MEMORY.md');
    expect(screen.getByText('Likes tea.').tagName).toBe('DEL');
    const journal = '/api/bots/b/memory/journal';
    // Skips the journal request and the refused revert, which leaves the two calls of the second
    // attempt.
    const reverted = sent.slice(2).map(({ path }) => path);
    // The newest entry is reverted first, so that each step starts from the text that its entry
    // produced.
    expect(reverted).toEqual([`${journal}/e/revert`, `${journal}/earlier/revert`]);
  });
});
