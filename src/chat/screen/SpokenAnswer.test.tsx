/*
 * Tests how an answer is read aloud when things go wrong or change midway. A fake client decides
 * what the configuration and the speech service return, and the fake engine can switch threads.
 * One case follows the fallback to the device's voice up to "Stop", the other changes the thread
 * while the speech rate is still awaited.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { normalizeConfig } from '../../engine/records/config';
import { settle } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { SpokenAnswer } from './SpokenAnswer';

// Unmounts first, so that the component's own cleanup still finds the stubbed speech functions.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('uses the voice of the device if the speech service fails, and stops on "Stop"', async () => {
  const speech = { speak: vi.fn(), cancel: vi.fn(), getVoices: () => [{}] };
  vi.stubGlobal('speechSynthesis', speech);
  // A regular function, because the utterance is created with `new`, which an arrow function does
  // not allow.
  vi.stubGlobal('SpeechSynthesisUtterance', function (this: object, text: string) {
    Object.assign(this, { text });
  });
  const { api, method } = fakeClient();
  method('getConfig').mockResolvedValue(normalizeConfig({ tts: { playbackRate: 1.5 } }));
  method('ttsSpeak656').mockRejectedValue(new EngineError('no voice', 400));
  const { state } = fakeEngine({ selection: { botId: 'ada', threadId: 'main' } });
  const engine = { ...state, api } as unknown as EngineState;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<SpokenAnswer text="**Good** evening" />, { engine, settingsStore }));
  await vi.waitFor(() => expect(speech.speak).toHaveBeenCalled());
  const utterance = speech.speak.mock.calls[0]?.[0];
  expect(utterance).toMatchObject({ text: 'Good evening', rate: 1.5 });
  // The fake never fires events by itself. Without this call the component would not know that the
  // device is speaking.
  act(() => utterance.onstart());
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Stop' })));
  expect(speech.cancel).toHaveBeenCalled();
  // No end event was fired, so the button can vanish only if the abort itself ends the reading.
  expect(screen.queryByRole('button')).toBeNull();
});

it('does not begin to read after the user has opened another thread', async () => {
  const { api, method } = fakeClient();
  const speak = method('ttsSpeak656');
  const config = pending<object>();
  method('getConfig').mockReturnValue(config.promise);
  const { state, set } = fakeEngine({ selection: { botId: 'ada', threadId: 'main' } });
  const engine = { ...state, api } as unknown as EngineState;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<SpokenAnswer text="Good evening" />, { engine, settingsStore }));
  // Makes sure that the reading has begun and now waits for the rate, before the thread changes.
  await vi.waitFor(() => expect(method('getConfig')).toHaveBeenCalled());
  await act(async () => set({ selection: { botId: 'ada', threadId: 'other' } }));
  config.resolve(normalizeConfig({}));
  // Lets the waiting steps run to their end. Checked earlier, the expectation would hold without
  // proving anything.
  await act(settle);
  expect(speak).not.toHaveBeenCalled();
});
