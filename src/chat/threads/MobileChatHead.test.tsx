/*
 * Checks which entries the phone header offers in its menu and that pressing them has an effect.
 * Both tests open and close the menu with the same button, change a condition between two
 * openings, and then look for the entry again.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Session } from '../../engine/records/types';
import { connectedEngine, session } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { MobileChatHead } from './MobileChatHead';

afterEach(cleanup);

it('offers "Bot memory" in the menu only if the bot has a memory', async () => {
  const { engine } = await connectedEngine();
  const onPress = vi.fn();
  const { rerender } = render(inWorkspace(<MobileChatHead />, { engine }));
  const toggle = () => fireEvent.click(screen.getByRole('button', { name: 'Conversation menu' }));
  toggle();
  expect(screen.queryByRole('menuitem', { name: 'Bot memory' })).toBeNull();
  toggle();
  // Stands for the memory button elsewhere on the page. The menu entry appears once an element
  // with this data attribute exists, and pressing the entry must click that element.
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
  // The menu defers its actions with a timeout, so the click has not reached the button yet when
  // fireEvent returns.
  await vi.waitFor(() => expect(onPress).toHaveBeenCalledOnce());
});

it('archives the open chat, and offers this only for side chats', async () => {
  const { engine } = await connectedEngine(({ calls }) =>
    calls.getSession.mockResolvedValue({ ...session, scopes: ['admin'] } as Session),
  );
  const request = vi.spyOn(engine.api, 'request').mockResolvedValue({});
  render(inWorkspace(<MobileChatHead />, { engine }));
  const toggle = () => fireEvent.click(screen.getByRole('button', { name: 'Conversation menu' }));
  const findEntry = () => screen.queryByRole('menuitem', { name: 'Archive chat' });
  toggle();
  expect(findEntry()).toBeNull();
  toggle();
  // Selecting a thread changes the store, so act lets React render before the menu opens again.
  // The void operator keeps act synchronous by hiding the return value.
  act(() => void engine.selectThread('a', 'a-2'));
  toggle();
  fireEvent.click(findEntry() as HTMLElement);
  await vi.waitFor(() =>
    expect(request).toHaveBeenCalledWith(
      '/api/bots/a/tasks/a-2',
      expect.objectContaining({ method: 'PATCH', body: '{"archived":true}' }),
    ),
  );
});
