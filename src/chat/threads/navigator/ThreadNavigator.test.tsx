/*
 * Checks, against a fake client and engine, that a search in the navigator lists an imported
 * archived chat, leaves out an ordinary archived one, and opens the chat that is clicked.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { ThreadNavigator } from './ThreadNavigator';

afterEach(cleanup);

it('finds and opens an imported chat, but lists no archived thread', async () => {
  // Both titles match the search and both are archived, so importedFrom is the difference that
  // decides.
  const found = [
    makeThread('Lisbon', { archivedAt: 1, importedFrom: 'Claude' }),
    makeThread('Lisbon, put away', { archivedAt: 1 }),
  ];
  const { api, method } = fakeClient();
  // The query is the fourth argument here. Without one the page is empty, so these threads can
  // come only from the search.
  method('getThreadPage').mockImplementation(async (...[, , , query]) => ({
    threads: query ? found : [],
    nextBefore: null,
    hasMore: false,
  }));
  const bot = makeBot('ada');
  const { state } = fakeEngine({ bots: [bot], selectedBot: bot });
  const openSearchResult = vi.fn(async () => true);
  const engine = { ...state, api, openSearchResult } as unknown as EngineState;
  render(inWorkspace(<ThreadNavigator />, { engine }));
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'lisbon' } });
  // The quiet group starts collapsed and has to be opened before its rows exist. Its count of 1
  // shows that the second thread was dropped, and findByRole waits for the delayed answer.
  fireEvent.click(await screen.findByRole('button', { name: /^Quiet · over 24h ?1/ }));
  fireEvent.click(screen.getByRole('button', { name: /^Lisbon/ }));
  const chat = { type: 'thread', botId: 'ada', threadId: 'Lisbon' };
  expect(openSearchResult).toHaveBeenCalledExactlyOnceWith(chat);
});
