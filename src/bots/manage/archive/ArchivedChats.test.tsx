/*
 * Tests the archived chats with a fake request function in place of the server. The fake answers
 * by the bot id found in the path, so loading, sorting across bots and restoring all run through
 * the real component. The last request and the call of openSearchResult show that the chosen chat
 * was restored and opened.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { ArchivedChats } from './ArchivedChats';

beforeEach(async () => {
  localStorage.clear();
  await loadAllTexts();
});
afterEach(cleanup);

it('lists the archived chats of all bots, the latest first, and restores one', async () => {
  const engine = fakeEngine({ bots: [], archivedBots: [], archiveBusy676: null }).state;
  const archived = { open: 1, archived: 1, settled: 0, settledMore: 0, runs: 0 };
  // Otto has no archived chats, so he must not add a row.
  const bots = [
    makeBot('ada', { name: 'Ada', threadCounts: archived }),
    makeBot('mira', { name: 'Mira', threadCounts: archived }),
    makeBot('otto', { name: 'Otto', threadCounts: { ...archived, archived: 0 } }),
  ];
  // Mira's chat was archived later, so it must come first although Ada precedes her in the list of
  // bots.
  const archiveTimes = { ada: 1, mira: 2 };
  const request = vi.fn(async (path: string, _init: object, read: (answer: unknown) => unknown) => {
    // Takes the id from the path: '/api/bots/ada/tasks' gives 'ada'.
    const [, botId] = /bots\/(\w+)/.exec(path) ?? [];
    const archivedAt = archiveTimes[botId as 'ada'];
    const thread = {
      threadId: `old-${botId}`,
      title: `Trip of ${botId}`,
      createdAt: 1,
      archivedAt,
    };
    return read?.({ threads: archivedAt ? [thread] : [], total: 1 });
  });
  const openSearchResult = vi.fn(async () => true);
  const api = { request } as unknown as EngineState['api'];
  const state = { ...engine.get(), bots };
  const shown = { ...engine, api, openSearchResult, get: () => state } as EngineState;
  render(inWorkspace(<ArchivedChats />, { engine: shown }));
  const rows = await screen.findAllByRole('listitem');
  // textContent joins the title and the note without a space, hence 'miraMira'.
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('Trip of miraMira'),
    expect.stringContaining('Trip of adaAda'),
  ]);
  // The second button belongs to Ada, whose chat is the older one.
  const [, ada] = screen.getAllByRole('button', { name: 'Bring back and open' });
  fireEvent.click(ada as HTMLElement);
  await waitFor(() => expect(openSearchResult).toHaveBeenCalledOnce());
  expect(request.mock.calls.at(-1)?.[0]).toMatch(/^\/api\/bots\/ada\/tasks\/old-ada/);
});
