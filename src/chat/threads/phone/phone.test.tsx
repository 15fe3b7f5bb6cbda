/*
 * Tests the phone's thread screens at two levels: the plain list of rows, and the rendered chat
 * head and thread sheet with a fake engine. The rendered tests press the buttons as a user would
 * and then check the calls and the engine's selection.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { connectedEngine, makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { pending } from '../../../shell/stores/testing/fakes';
import { MobileChatHead } from '../MobileChatHead';
import { listPhoneThreads } from './listPhoneThreads';
import { MobileThreadsSheet } from './MobileThreadsSheet';

afterEach(cleanup);

// The main thread is also among the bot's tasks, so it would appear twice if the list did not
// filter it out by its id.
it('lists the main chat once, and no archived thread', () => {
  const bot = makeBot('ada', {
    mainThreadId: 'new-main',
    tasks: [
      makeThread('Notes', { createdAt: 5, busy: true }),
      makeThread('new-main', { updatedAt: 9, busy: true }),
      makeThread('Old', { archivedAt: 3 }),
      makeThread('x', { title: '⚠️ Team incidents', updatedAt: 7 }),
    ],
  });
  // The main row has a fixed title, time 0 and no busy mark, whatever its thread says. The other
  // rows keep the order of the tasks.
  expect(listPhoneThreads(bot)).toEqual([
    { threadId: 'new-main', title: 'Main chat', at: 0, isBusy: false },
    { threadId: 'Notes', title: 'Notes', at: 5, isBusy: true },
    { threadId: 'x', title: 'Problems to look at', at: 7, isBusy: false },
  ]);
});

it('offers "Bot memory" in the menu only if the bot has a memory', async () => {
  const { engine } = await connectedEngine();
  const onPress = vi.fn();
  const { rerender } = render(inWorkspace(<MobileChatHead />, { engine }));
  // The same button opens and closes the menu, so the calls below have to alternate.
  const toggle = () => fireEvent.click(screen.getByRole('button', { name: 'Conversation menu' }));
  toggle();
  expect(screen.queryByRole('menuitem', { name: 'Bot memory' })).toBeNull();
  // Closes the menu before the page changes. It is opened again after the new button is rendered,
  // so the entries are read from the changed page.
  toggle();
  // Stands for the chat's own memory button. The menu finds it by its data attribute, and pressing
  // the entry must click it.
  const pill = <button type="button" data-memory-pill-seq69={1} onClick={onPress} />;
  rerender(
    inWorkspace(
      <>
        {pill}
        <MobileChatHead />
      </>,
      { engine },
    ),
  );
  toggle();
  fireEvent.click(screen.getByRole('menuitem', { name: 'Bot memory' }));
  // Waits because the click on the button may come later than the press on the entry.
  await vi.waitFor(() => expect(onPress).toHaveBeenCalledOnce());
});

it('creates one thread for two presses, and stays open when creating fails', async () => {
  const { engine, calls } = await connectedEngine();
  const onClose = vi.fn();
  const element = <MobileThreadsSheet onClose={onClose} />;
  render(inWorkspace(element, { engine }));
  const button = screen.getByRole('button', { name: 'New chat' });
  // The engine answers without an id, which must lead to an alert and leave the sheet open.
  calls.createThread.mockResolvedValueOnce(null);
  await act(async () => void fireEvent.click(button));
  expect(screen.getByRole('alert').textContent).toMatch(/^Could not complete the request/);
  expect(onClose).not.toHaveBeenCalled();

  // Holds the second request open, so that both presses fall into the same run.
  const answer = pending<string>();
  calls.createThread.mockReturnValueOnce(answer.promise);
  fireEvent.click(button);
  fireEvent.click(button);
  await act(async () => answer.resolve('a-2'));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // The failed attempt made the first call, and the two presses together made only the second.
  expect(calls.createThread).toHaveBeenCalledTimes(2);
  expect(engine.get().selection).toEqual({ botId: 'a', threadId: 'a-2' });
});
