// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { connectedEngine, settle } from '../../../shell/engineState/testEngine';
import { createContextActions } from './createContextActions';

/**
 * Thread creation succeeds with the same id until a test replaces the mock.
 */
const connect = () =>
  connectedEngine(({ calls }) => void calls.createThread.mockResolvedValue('a-new'));

it('creates only one new thread for two requests, and reports a failure', async () => {
  const { engine, calls } = await connect();
  const actions = createContextActions(engine);
  // The first call enters its key in the running list before it awaits anything, so the second
  // finds the key and resolves to false without calling the engine.
  expect(await Promise.all([actions.startFresh(), actions.startFresh()])).toEqual([true, false]);
  expect(calls.createThread).toHaveBeenCalledOnce();
  expect(engine.get().selection?.threadId).toBe('a-new');
  calls.createThread.mockRejectedValue(new EngineError('no', 500));
  expect(await actions.startFresh()).toBe(false);
  // The key is removed after a failure too, so the action can be tried again while the error stays
  // visible.
  expect(actions.get()).toEqual({ running: [], error: expect.stringMatching(/\w/) });
});

it('creates new threads for two bots at the same time', async () => {
  const { engine, calls } = await connect();
  const made: ((id: string) => void)[] = [];
  // Keeps both creations open until the test resolves them, so that they overlap.
  calls.createThread.mockImplementation(() => new Promise((resolve) => made.push(resolve)));
  const actions = createContextActions(engine);
  const first = actions.startFresh();
  engine.selectThread('b', 'b-main');
  const second = actions.startFresh();
  await settle();
  expect(calls.createThread.mock.calls.map(([botId]) => botId)).toEqual(['a', 'b']);
  // The first creation ends when bot b is already selected, so it leaves the selection alone. Only
  // the second one switches, to new-1.
  for (const [at, end] of made.entries()) end(`new-${at}`);
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(engine.get().selection).toMatchObject({ botId: 'b', threadId: 'new-1' });
});

it('shows the notice about a new chat only if the thread did not exist before', async () => {
  const { engine, calls } = await connect();
  const actions = createContextActions(engine);
  // An id from the bot's current tasks stands for an existing thread that the engine returns
  // again.
  const [known = ''] = engine.get().selectedBot?.tasks.map(({ threadId }) => threadId) ?? [];
  calls.createThread.mockResolvedValue(known);
  await actions.startFresh();
  expect(engine.get()).toMatchObject({ selection: { threadId: known }, notice: null });
  calls.createThread.mockResolvedValue('a-new');
  await actions.startFresh();
  expect(engine.get().notice).toMatch(/^New chat created/);
});
