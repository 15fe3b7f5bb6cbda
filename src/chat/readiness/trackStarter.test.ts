// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { connectedEngine, makeBot, makeMessage, settle } from '../../shell/engineState/testEngine';
import type { ReadinessValues } from './types';

const day = 24 * 3600_000;
/**
 * Read anew on each request, so a test can change the status while the tracker is running.
 */
let answers: Record<string, object>;
let requested: string[];
let stop = () => {};

beforeEach(() => {
  // The module loads the catalogue of free messages only once per page, so each test imports it
  // again.
  vi.resetModules();
  requested = [];
  vi.stubGlobal('fetch', async (path: string) => {
    // Keeps only the last part of the path, such as 'catalog' or 'status', which is both the key
    // in answers and the recorded name.
    const name = path.replace('/api/tolva-starter/', '');
    requested.push(name);
    return Response.json(answers[name]);
  });
});
afterEach(() => {
  // Runs before the stubs are removed, so the tracker cannot send a late request to the real
  // fetch.
  stop();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function open() {
  const { trackStarter } = await import('./trackStarter');
  const modelSelection = { instanceId: 'tolva-starter', model: 'tolva-starter' };
  const { engine } = await connectedEngine(({ calls }) => {
    calls.getBots.mockResolvedValue([makeBot('a', { isDefault: true, modelSelection })]);
    const messages = [makeMessage('n', 1)];
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  });
  const state = createStore({ isSponsored: false } as ReadinessValues);
  const starter = trackStarter(engine, state);
  stop = starter.stop;
  // Waits until the first request is sent, then lets its answer be processed.
  await vi.waitFor(() => expect(requested).not.toEqual([]));
  await settle();
  return { engine, state, starter };
}

const catalog = { ok: true, models: [{ id: 's', displayName: 'S', tier: 'starter' }] };

it('requests only the catalogue if the engine offers no starter models', async () => {
  answers = { catalog: { ok: false, refused: true } };
  const { state } = await open();
  // A refresh would be the moment to ask for the status, but a refused catalogue leaves nothing to
  // ask about.
  emitPageEvent('tolva:starter-refresh');
  await settle();
  expect(requested).toEqual(['catalog']);
  expect(state.get()).toMatchObject({ starter: null, isStarterBlocked: false });
});

it('blocks the starter model when its quota is used up, until the user signs in', async () => {
  answers = { catalog, status: { tier: 'anon', limit: 20, used: 20 } };
  const { engine, state, starter } = await open();
  await vi.waitFor(() => expect(state.get().isStarterBlocked).toBe(true));
  // Set before the call below, which makes the tracker request the status again.
  answers.status = { tier: 'free_account', limit: 100, used: 20 };
  // Receives the status from before the sign-in, so the notice can show the gain: a limit of 100
  // instead of 20 gives +80.
  starter.signedInToStarter(state.get().starter as never);
  expect(engine.get().notice).toContain('+80');
  await vi.waitFor(() => expect(state.get().isStarterBlocked).toBe(false));
  expect(requested).toEqual(['catalog', 'status', 'status']);
});

it('unblocks the starter model when the daily quota is reset', async () => {
  // Time also moves on by itself, so that waitFor can still poll while the timers are faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  const dailyResetAtUtc = new Date(Date.now() + day).toISOString();
  // The daily quota alone blocks the model: 20 of 20 are used, although the overall limit is 100.
  answers = {
    catalog,
    status: { tier: 'free_account', limit: 100, dailyLimit: 20, dailyUsed: 20, dailyResetAtUtc },
  };
  const { state } = await open();
  await vi.waitFor(() => expect(state.get().isStarterBlocked).toBe(true));
  // Has to be in place before the clock reaches the reset, when the tracker asks for the status
  // again.
  answers.status = { tier: 'free_account', limit: 100, dailyLimit: 20, dailyUsed: 0 };
  await vi.advanceTimersByTimeAsync(day);
  await vi.waitFor(() => expect(state.get().isStarterBlocked).toBe(false));
});
