/*
 * Runs the share dialog from preview to finished room against a fake engine and a stubbed fetch.
 * The counts are read before and after a start message is selected, then the sent request and the
 * stored room are checked.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { stubFetch } from '../../../engine/client/testing/stubFetch';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Message } from '../../../engine/records/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { findRoom } from '../roomsStore';
import { ShareChatToRoomDialog } from './ShareChatToRoomDialog';

const noop = () => {};

const createMessage = (id: string, text: string) =>
  ({ id, role: 'user', kind: 'text', text, at: 1 }) as Message;

it('previews what is hidden in a shared chat, and leaves the redaction to the engine', async () => {
  const sent = stubFetch({ body: { roomId: 'new', inviteUrl: '/g/abc' } });
  // Makes the list of rooms fail once, so the room found at the end must come from the dialog's
  // own upsertRoom and the result must appear in spite of the failure.
  vi.spyOn(RoomsApi, 'list').mockRejectedValueOnce(new Error('offline'));
  const selectedMessages = [
    createMessage('a', 'Old'),
    ...['b', 'c', 'd'].map((id) => createMessage(id, id)),
    createMessage('e', 'password = hunter2, ann@example.org'),
  ];
  const { state: engine } = fakeEngine({
    bots: [],
    selectedBot: null,
    selectedTask: { threadId: 't', title: 'Fair' } as never,
    selectedMessages,
    selectedHasEarlier: true,
  });
  render(inWorkspace(<ShareChatToRoomDialog onClose={noop} />, { engine }));
  const counts = () => document.querySelector('[data-r20a-preview-counts]')?.textContent;
  // The plus comes from selectedHasEarlier. Both hidden items, a password and an e-mail address,
  // are in the last message.
  expect(counts()).toBe('5+ messages · 0 files · 2 hidden');
  expect(screen.queryByText(/hunter2/)).toBeNull();
  fireEvent.click(screen.getByRole('radio', { name: 'From this message' }));
  // The default start is the fourth message from the end, here "b", which leaves b, c, d and e.
  // The plus goes because earlier messages are no longer part of the share.
  expect(counts()).toBe('4 messages · 0 files · 2 hidden');
  fireEvent.click(screen.getByRole('button', { name: 'Open room & copy link' }));
  await screen.findByRole('button', { name: 'Go to room' });
  expect(sent[0]).toMatchObject({
    path: '/api/collab/chats/share',
    body: { sourceThreadId: 't', startMessageId: 'b', redactMode: 'auto_pii_secrets' },
  });
  // The preview's masked text must not reach the request, which carries only ids and the redaction
  // mode.
  expect(JSON.stringify(sent[0]?.body)).not.toContain('hidden]');
  expect(findRoom('new')).toMatchObject({ title: 'Fair', kind: 'project_group' });
});
