/*
 * Exercises the edit form through its text field and buttons: sending by Enter or click, failed
 * sends, stored drafts, closing on a thread change and the note about an open request. The helper
 * showForm renders the form in a chat whose engine holds the message, and returns the spies for
 * onSubmit and onCancel. All forms edit the same message id and so share one stored draft, which
 * some tests use on purpose by rendering the form twice.
 */
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { EditResendForm } from './EditResendForm';

// Drafts outlive the form, so without this a text typed in one test would fill the field in the
// next one.
beforeEach(() => sessionStorage.clear());
afterEach(cleanup);

/**
 * Text followed by a file marker. The field shows only 'Read this', and the marker must come back
 * when the message is sent.
 */
const original = 'Read this\n\n⟦📎 report.pdf⟧';
const message = makeMessage('m1', 1, { role: 'user', text: original });
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Edit & resend' });
const write = (value: string) => fireEvent.change(field(), { target: { value } });

/**
 * The default onSubmit accepts each text. The others are added after the edited message, so the
 * form sees them as lying below it.
 */
async function showForm(
  onSubmit = vi.fn(async (_text: string) => true),
  busy = false,
  others: Message[] = [],
) {
  const test = await createEngineWithMessages([message, ...others]);
  const onCancel = vi.fn();
  const form = (
    <EditResendForm message={message} busy={busy} onCancel={onCancel} onSubmit={onSubmit} />
  );
  const { unmount } = renderInChat(form, makeChatParts(test));
  return { ...test, unmount, onSubmit, onCancel };
}

it('shows the text without its files, and sends the files along', async () => {
  const { onSubmit, onCancel } = await showForm();
  expect(field().value).toBe('Read this');
  expect(document.activeElement).toBe(field());
  write('Read only page 2');
  fireEvent.keyDown(field(), { key: 'Enter' });
  // The form calls onCancel after a successful send too, so this call marks the end of the submit.
  await waitFor(() => expect(onCancel).toHaveBeenCalled());
  expect(onSubmit.mock.calls).toEqual([['Read only page 2\n\n⟦📎 report.pdf⟧']]);
});

it('resends an unchanged text exactly as it was', async () => {
  const { onSubmit } = await showForm();
  fireEvent.click(screen.getByRole('button', { name: 'Resend' }));
  await waitFor(() => expect(onSubmit).toHaveBeenCalledWith(original));
});

it.each([
  ['is rejected', vi.fn(async () => false)],
  ['fails with an error', vi.fn(() => Promise.reject(new Error('lost')))],
])(
  'keeps the edited text when the send %s, also after the form is reopened',
  async (_how, onSubmit) => {
    const { onCancel, unmount } = await showForm(onSubmit);
    write('A long thought');
    fireEvent.keyDown(field(), { key: 'Enter' });
    const resend = screen.getByRole<HTMLButtonElement>('button', { name: 'Resend' });
    // The button is disabled while the send runs. Its return to enabled shows that the failure was
    // handled, so the checks that follow see the final state.
    expect(resend.disabled).toBe(true);
    await waitFor(() => expect(resend.disabled).toBe(false));
    expect(field().value).toBe('A long thought');
    expect(onCancel).not.toHaveBeenCalled();

    // Unmounting is not cancelling: the draft stays stored, and the next form for the same message
    // starts with it.
    unmount();
    await showForm();
    expect(field().value).toBe('A long thought');
    // Escape cancels and removes the draft, so the form opened after it shows the message's own
    // text again.
    fireEvent.keyDown(field(), { key: 'Escape' });
    cleanup();
    await showForm();
    expect(field().value).toBe('Read this');
  },
);

it('sends nothing during text composition, while the bot is busy or without text', async () => {
  const { onSubmit } = await showForm();
  // During composition, Enter confirms the characters being composed. Browsers report this through
  // isComposing or through the key code 229, so both are covered. Enter with Shift belongs to the
  // text field, for a line break.
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true });
  fireEvent.keyDown(field(), { key: 'Enter', keyCode: 229 });
  fireEvent.keyDown(field(), { key: 'Enter', shiftKey: true });
  write('  ');
  fireEvent.keyDown(field(), { key: 'Enter' });
  cleanup();
  // Passing the same spy on lets the final check cover both forms.
  const working = await showForm(onSubmit, true);
  fireEvent.keyDown(field(), { key: 'Enter' });
  expect(working.onSubmit).not.toHaveBeenCalled();
});

it('closes when the user opens another thread', async () => {
  const { engine, onCancel } = await showForm();
  // The form compares thread ids on each engine change, so selecting another thread is enough to
  // close it. No key or button is involved.
  act(() => engine.selectThread('b', 'b-main'));
  expect(onCancel).toHaveBeenCalled();
});

/**
 * Counts as an open request because it has no answer. The second case below adds one and expects
 * no note.
 */
const card = { title: 'May I?', subtitle: '', options: ['Allow'], requestId: 'r1' };

it.each([
  ['a card', { card }, true],
  ['an answered card', { card: { ...card, answered: 'Allow' } }, false],
  [
    'a question for a password',
    { secret: { requestId: 'r2', label: 'Key', target: 'customSecret' } },
    true,
  ],
  ['only text', {}, false],
])('says that resending ends an open request below: %s', async (_what, parts, isOpen) => {
  // The cast is needed because the parts of the table's rows have different shapes.
  const below = makeMessage('m2', 2, { parentId: 'm1', ...parts } as Partial<Message>);
  await showForm(undefined, false, [below]);
  // queryByText returns null instead of throwing, so one line can check both the presence and the
  // absence of the note.
  expect(screen.queryByText(/If you resend, it withdraws its request/) !== null).toBe(isOpen);
});
