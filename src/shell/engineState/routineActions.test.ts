/*
 * Runs the routine actions against a real store and mocked engine calls, and compares the store
 * before and after each answer. The cases cover the busy mark, the notices, failures that must
 * leave the lists alone, and answers that arrive in an unexpected order. The expected notices are
 * in English, although the actions pass Russian texts to translate.
 */
import { expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import type { Routine, RoutineRun } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import { createRoutineActions } from './routineActions';
import type { EngineContext, EngineCore } from './types';

const schedule = { type: 'once', at: 5 };
const routine = { id: 'r', name: 'News', enabled: true, schedule } as unknown as Routine;
const other = { ...routine, id: 'other' };
const run = (id: string, status: string) => ({ id, status }) as RoutineRun;

/**
 * Each test gets its own store. It starts with an old notice, which shows whether an action clears
 * it.
 */
function setUp() {
  const core = createStore({
    routines: [routine, other],
    runs: [run('1', 'done'), run('2', 'queued')],
    routineBusy: null,
    notice: 'from before',
  } as unknown as EngineCore);
  const calls = { setRoutineEnabled: vi.fn(), runRoutine: vi.fn() };
  const api = mockEngineCalls(new EngineClient(), calls);
  return { calls, core, actions: createRoutineActions({ api, core } as unknown as EngineContext) };
}

it('pauses a routine and shows the engine’s answer', async () => {
  const { calls, core, actions } = setUp();
  const paused = { ...routine, enabled: false };
  calls.setRoutineEnabled.mockResolvedValue(paused);

  const change = actions.toggleRoutine(routine);
  // The busy mark and the cleared notice are set before the first await, so they can be checked
  // while the request is still pending.
  expect(core.get()).toMatchObject({ routineBusy: 'r', notice: null });
  await change;
  expect(calls.setRoutineEnabled).toHaveBeenCalledWith('r', false);
  expect(core.get()).toMatchObject({
    routines: [paused, other],
    routineBusy: null,
    notice: 'Automation paused',
  });
});

it('says why a routine cannot be switched on whose only time has passed', async () => {
  const { calls, core, actions } = setUp();
  const { routines } = core.get();
  // The schedule type 'once' of the fixture goes to the error text together with this code, which
  // leads to the message about the passed time.
  calls.setRoutineEnabled.mockRejectedValue(new EngineError('', 400, 'bad_schedule'));
  await actions.toggleRoutine({ ...routine, enabled: false });
  expect(core.get().notice).toMatch(/^This time has already passed/);
  // Compares by identity: a failed change must not even replace the list with an equal copy.
  expect(core.get().routines).toBe(routines);
});

it('moves an updated run to the top without duplicating it', async () => {
  const { calls, core, actions } = setUp();
  // Neither version of run 2 has a startedAt, so the response replaces the listed one.
  calls.runRoutine.mockResolvedValue(run('2', 'running'));
  await actions.runRoutine(routine);
  expect(core.get().runs).toEqual([run('2', 'running'), run('1', 'done')]);
  expect(core.get().notice).toMatch(/^Run accepted/);
});

it('keeps a completed run when the response to starting it arrives later', async () => {
  const { calls, core, actions } = setUp();
  const done = { ...run('3', 'completed'), startedAt: 5 };
  // Puts the finished run into the store while the request is pending, as the event stream can.
  // The response then brings the older state 'queued' without a startedAt, which must not win.
  calls.runRoutine.mockImplementation(async () => {
    core.set({ runs: [done] });
    return run('3', 'queued');
  });
  await actions.runRoutine(routine);
  expect(core.get().runs).toEqual([done]);
});

it('reports an answer without a run and changes nothing', async () => {
  const { calls, core, actions } = setUp();
  const { runs } = core.get();
  // An empty answer becomes an error inside the action, so the notice carries an error text
  // instead of the confirmation.
  calls.runRoutine.mockResolvedValue(null);
  await actions.runRoutine(routine);
  expect(core.get()).toMatchObject({ runs, routineBusy: null, notice: expect.any(String) });
  expect(core.get().notice).not.toMatch(/^Run accepted/);
});

it('keeps the second routine marked as busy when the first one has finished', async () => {
  const { calls, core, actions } = setUp();
  // The first call resolves and the second stays pending for good. When the first ends, the mark
  // already reads 'other', so it must not be cleared.
  calls.setRoutineEnabled.mockResolvedValueOnce(routine).mockReturnValueOnce(new Promise(() => {}));
  const first = actions.toggleRoutine(routine);
  actions.toggleRoutine(other);
  await first;
  expect(core.get().routineBusy).toBe('other');
});
