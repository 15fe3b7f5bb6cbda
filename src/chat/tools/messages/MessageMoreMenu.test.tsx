/*
 * Renders the message menu inside a hand-made toolbar row and drives it as a user would, by
 * keyboard and by click. The shared helper mounts that row and opens the menu, so the tests begin
 * with an open menu. They cover focus movement, starting a reply, the raw Markdown toggle and the
 * extra entry that appears on phones.
 */
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { focusComposer } from '../../../composer';
import { getReplyTo } from '../../../engine/replyTarget';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { MessageMoreMenu } from './MessageMoreMenu';

// The menu escapes message ids with CSS.escape when it looks up toolbar buttons. The stub returns
// the id unchanged, which is enough for an id like "m1".
beforeEach(() => vi.stubGlobal('CSS', { escape: (text: string) => text }));
afterEach(() => {
  // Unmounting comes first, so that the components still find the stubbed globals while they clean
  // up.
  cleanup();
  vi.unstubAllGlobals();
});

const message = makeMessage('m1', 1, { text: '**Hello**' });
const trigger = () => screen.getByRole('button', { name: 'More message actions' });
const items = () => screen.getAllByRole('menuitem').map((item) => item.textContent);

async function showRow(shown = message, onFork = vi.fn()) {
  const onPicked = vi.fn(focusComposer);
  renderInChat(
    <div data-message-tools-r17c={shown.id}>
      <button type="button" data-bookmark-seq69="" aria-pressed="true" onClick={onFork} />
      <MessageMoreMenu message={shown} threadId="t" author="Mira" onPicked={onPicked} />
    </div>,
    makeChatParts(await createEngineWithMessages([])),
  );
  fireEvent.click(trigger());
}

it('moves through the menu with the arrow keys and skips disabled items', async () => {
  // An empty text disables copying the message and showing its Markdown. Only Reply and Copy
  // message ID can take the focus, so the second ArrowDown wraps around to Reply.
  await showRow(makeMessage('m1', 1, { text: '' }));
  const focused = () => document.activeElement?.textContent;
  const press = (key: string) => fireEvent.keyDown(document.activeElement as Element, { key });
  expect(focused()).toBe('Reply');
  press('ArrowDown');
  expect(focused()).toBe('Copy message ID');
  press('ArrowDown');
  expect(focused()).toBe('Reply');
  press('Escape');
  expect(screen.queryByRole('menu')).toBeNull();
  expect(document.activeElement).toBe(trigger());
});

it('starts a reply from the menu and focuses the composer', async () => {
  await showRow();
  // No composer is rendered here, so this field stands in for it and must carry the id that
  // focusComposer looks for.
  const field = document.body.appendChild(document.createElement('textarea'));
  field.id = 'tolva-composer';
  fireEvent.click(screen.getByRole('menuitem', { name: 'Reply' }));
  expect(getReplyTo()).toEqual({ threadId: 't', messageId: 'm1', author: 'Mira', text: 'Hello' });
  await waitFor(() => expect(document.activeElement).toBe(field));
  // cleanup only removes what was rendered through the testing library, so a field added by hand
  // would stay for the next test.
  field.remove();
});

it('shows and hides the raw Markdown of a message', async () => {
  await showRow();
  fireEvent.click(screen.getByRole('menuitem', { name: 'Show raw markdown' }));
  expect(screen.getByText('**Hello**')).toBeTruthy();
  fireEvent.click(trigger());
  fireEvent.click(screen.getByRole('menuitem', { name: 'Hide raw markdown' }));
  expect(screen.queryByText('**Hello**')).toBeNull();
});

it('on a phone: contains the bookmark button that the toolbar has no room for', async () => {
  await showRow();
  expect(items()).not.toContain('Remove from bookmarks');
  cleanup();
  // Every media query matches with this stub, so it must be set before the row is rendered again.
  const phone = { matches: true, addEventListener: () => {}, removeEventListener: () => {} };
  vi.stubGlobal('matchMedia', () => phone);
  const press = vi.fn();
  await showRow(message, press);
  // The row contains no fork button, so the menu has no entry for it even on a phone.
  expect(items()).not.toContain('Fork chat');
  fireEvent.click(screen.getByRole('menuitem', { name: 'Remove from bookmarks' }));
  expect(press).toHaveBeenCalledOnce();
});
