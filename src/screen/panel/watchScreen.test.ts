/*
 * Checks which engine updates make `watchScreen` signal, using a real store that holds only the
 * three fields it reads. The flag for the first check belongs to the module, not to one watcher,
 * so the tests share it and their order matters: the first test must be the one that uses it up.
 */
import { expect, it } from 'vitest';
import type { Message } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import { markScreenMessageSeen } from '../../shell/engineState/screen/seenScreens';
import type { EngineState, ToolStep } from '../../shell/engineState/types';
import { watchScreen } from './watchScreen';

const picture = (id: string) => ({ id, kind: 'screen' }) as Message;
const step = (id: string, title: string, status = 'running') => ({ id, title, status }) as ToolStep;

function watch(selectedMessages: Message[] = []) {
  const state = createStore({
    selection: { botId: 'b', threadId: 't' },
    selectedMessages,
    selectedToolSteps: [] as ToolStep[],
  });
  const signals: string[] = [];
  const engine = state as unknown as EngineState;
  // A tool step signals without an id, so the default records it as "step", while a screenshot
  // records its message id.
  watchScreen(engine, (id = 'step') => signals.push(id));
  return { state, signals };
}

it('signals once a screenshot that arrived before the panel was opened', () => {
  markScreenMessageSeen('early');
  expect(watch([picture('early')]).signals).toEqual(['early']);
  // A second watcher gets no first check, and its thread is not ready yet, so the same screenshot
  // stays silent.
  expect(watch([picture('early')]).signals).toEqual([]);
});

it('signals a new screenshot in the open thread, but none from loaded history', () => {
  const { state, signals } = watch();
  // The first messages of an empty thread count as history: they only make the thread ready.
  state.set({ selectedMessages: [picture('old')] });
  // The mark must come before the update, because the check looks it up as soon as the messages
  // change.
  markScreenMessageSeen('new');
  state.set({ selectedMessages: [picture('old'), picture('new')] });
  // A text message leaves "new" as the last screenshot, so nothing is signalled again.
  state.set({ selectedMessages: [picture('old'), picture('new'), { id: 'm' } as Message] });
  // This message was loaded with the history, so it is not new and causes no signal.
  state.set({ selectedMessages: [picture('loaded')] });
  expect(signals).toEqual(['new']);

  markScreenMessageSeen('elsewhere');
  state.set({
    selection: { botId: 'b', threadId: 'other' },
    selectedMessages: [picture('elsewhere')],
  });
  // Each change of thread clears readiness, so coming back does not repeat "new".
  state.set({ selection: { botId: 'b', threadId: 't' }, selectedMessages: [picture('new')] });
  expect(signals).toEqual(['new']);
});

it('signals each running step that uses a screen once', () => {
  const { state, signals } = watch();
  state.set({ selectedToolSteps: [step('1', 'bash')] });
  state.set({ selectedToolSteps: [step('1', 'bash'), step('2', 'Открыл браузер')] });
  // Step 2 is still the first match, so step 3 is signalled only after step 2 has ended.
  state.set({ selectedToolSteps: [step('2', 'Открыл браузер'), step('3', 'computer')] });
  state.set({ selectedToolSteps: [step('2', 'browser', 'success'), step('3', 'computer')] });
  expect(signals).toEqual(['step', 'step']);
});
