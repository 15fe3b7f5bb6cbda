// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import {
  connectedEngine,
  makeMessage,
  runtime,
  settle,
  type TestEngine,
  textDelta,
} from '../../shell/engineState/testEngine';
import { engineForThread, keepThreadLoaded } from './engineForThread';

/**
 * A thread of another bot than the selected one: the engine starts with a-main selected.
 */
const target = { botId: 'b', threadId: 'b-2' };
let test: TestEngine;
beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  test = await connectedEngine();
});

it('shows another thread in the pane without selecting it', async () => {
  const { engine, page } = test;
  const view = engineForThread(engine, target);
  engine.mergeThreadSeq70('b-2', [makeMessage('m1', 1)]);
  const ofPane = { threadId: 'b-2', itemId: 'i2' };
  // Both events carry the thread b-2, so the view turns busy while the engine itself, with a-main
  // selected, does not.
  page.emit(
    runtime('turn.started', ofPane),
    textDelta('<attached-file name="a.txt"/> done', ofPane),
  );
  const { selectedMessages, selectedStream, selectedBot, busy } = view.get();
  expect([selectedBot?.id, busy, selectedMessages[0]?.id]).toEqual(['b', true, 'm1']);
  expect(selectedStream[0]?.text).toBe('⟦📎 a.txt⟧ done');
  expect(engine.get()).toMatchObject({ selection: { threadId: 'a-main' }, busy: false });
  // Compares identity. The view keeps its derived values until the engine returns another state
  // object, so two reads in a row give the same one.
  expect(view.get()).toBe(view.get());
});

it('reloads the thread of the pane after each turn and after a reconnect', async () => {
  const { engine, calls, page } = test;
  const stop = keepThreadLoaded(engineForThread(engine, target), target);
  await settle();
  // Counts the loads of b-2 alone, so that loads of other threads do not disturb the numbers.
  const loads = () => calls.getThread.mock.calls.filter(([threadId]) => threadId === 'b-2').length;
  expect(loads()).toBe(1);
  // The start of a turn causes no load. Only the change from busy back to idle does.
  page.emit(runtime('turn.started', { threadId: 'b-2' }));
  await settle();
  expect(loads()).toBe(1);
  page.emit(runtime('turn.completed', { threadId: 'b-2' }));
  await settle();
  expect(loads()).toBe(2);
  // Leaving the open phase and entering it again counts as a return of the stream, which causes
  // the third load.
  page.stream?.onPhase('retrying');
  page.stream?.onPhase('open');
  await settle();
  expect(loads()).toBe(3);
  stop();
  page.stream?.onPhase('retrying');
  page.stream?.onPhase('open');
  await settle();
  expect(loads()).toBe(3);
});
