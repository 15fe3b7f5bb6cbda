/*
 * Drives the conversation menu through window events and checks the inbox entry and the search in
 * one mounted tree. The steps build on each other: the inbox click closes the menu, which is then
 * opened again so that the search event has something to close.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { createStore } from '../../engine/store';
import { makeMessage } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { createEngineWithMessages } from '../testing/testChat';
import { ConversationMenu } from './ConversationMenu';

afterEach(cleanup);

/**
 * The async act waits for the state updates that the event sets off, so that the next line sees
 * the finished screen.
 */
const send = (name: string) => act(async () => void window.dispatchEvent(new Event(name)));

it('opens the inbox, and a search that finds words in the loaded messages', async () => {
  // Every media query matches, whatever it asks for.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  // The word has 1500 characters on either side, so a short result row proves that the text was
  // cut around the match.
  const long = `${'word '.repeat(300)}needle ${'word '.repeat(300)}`;
  // All three texts contain the word. They cover a long text, capital letters from the user, and
  // an activity message that the search must leave out.
  const { engine } = await createEngineWithMessages([
    makeMessage('1', 1, { text: long }),
    makeMessage('2', 2, { text: 'A NEEDLE', role: 'user' }),
    makeMessage('3', 3, { text: 'needle', kind: 'activity' }),
  ]);
  const onOpenInbox = vi.fn();
  render(
    inWorkspace(<ConversationMenu />, {
      engine,
      callbacks: { onOpenInbox },
      workspaceStore: createStore({ inboxCount: 120 }) as unknown as WorkspaceStore,
    }),
  );
  await send('tolva:open-conversation-menu');
  // A count of 120 is shown as 99+, and the space before it is optional in the accessible name.
  fireEvent.click(await screen.findByRole('menuitem', { name: /^Inbox ?99\+$/ }));
  expect(onOpenInbox).toHaveBeenCalledOnce();
  expect(screen.queryByRole('menu')).toBeNull();

  await send('tolva:open-conversation-menu');
  await send('tolva:find-conversation');
  expect(screen.queryByRole('menu')).toBeNull();
  // The hidden option also finds the field if it lies outside the accessibility tree.
  const field = await screen.findByRole('searchbox', { hidden: true });
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  // Spaces alone count as an empty search and bring up the hint.
  type('  ');
  expect(screen.getByText('Enter text to search loaded messages')).toBeTruthy();
  type(' needle ');
  const found = [...document.querySelectorAll('.conversation-find-results-463 li')];
  // The rows follow the order of the messages, with the bot's name first. Finding both shows that
  // the spaces around the query and the letter case are ignored.
  expect(found.map((row) => row.querySelector('strong')?.textContent)).toEqual(['a', 'You']);
  expect(found[0]?.textContent).toContain('needle');
  expect(found[0]?.textContent?.length).toBeLessThan(260);
});
