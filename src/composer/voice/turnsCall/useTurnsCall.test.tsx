/*
 * Runs the hook against a fake engine and fake sound to check the handover of the microphone from
 * a dictation to a call. The dictation must be recording before the hook is mounted, because
 * mounting is what ends it.
 */
import { cleanup, renderHook } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { normalizeConfig } from '../../../engine/records/config';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../../shell/stores/testing/fakes';
import { getComposerState } from '../../composerState';
import { getDictation } from '../../speech/dictations';
import { resetSttService } from '../../speech/sttService';
import { FakeSound } from '../../speech/testing/fakeSound';
import { useTurnsCall } from './useTurnsCall';

afterEach(() => {
  // Unmounting runs the cleanup of the hook's effect, which stops the call, while stubbed globals
  // are still in place.
  cleanup();
  vi.unstubAllGlobals();
});

it.each([
  ['live', true],
  ['recorded', false],
])('ends a %s dictation before it listens, and keeps the dictated text', async (_, isLive) => {
  const sound = new FakeSound();
  resetSttService();
  // The status answer decides whether the dictation is live. Other requests get the transcript,
  // which reaches the draft as "Buy milk."
  window.fetch = async (path) => {
    const isStatus = String(path).endsWith('/status');
    const body = isStatus ? { streamingChunks: isLive, service: 'OpenAI' } : { text: 'buy milk' };
    return new Response(JSON.stringify(body));
  };
  const selection = { botId: 'a', threadId: 'a-main' };
  const engine = Object.assign(fakeEngine({ selection }).state, { api: fakeClient().api });
  const composer = getComposerState(engine);
  const dictation = getDictation({ engine, composer }, { attach: async () => true }, 'a-main');
  await dictation.start();
  expect(dictation.state.get()).toMatchObject({ phase: 'recording', isLive });
  // Speech must arrive before the hook is mounted, so that the dictation has something to keep.
  sound.speak(1);

  const settingsStore = { get: () => ({ config: normalizeConfig({}) }) } as never;
  const { result } = renderHook(() => useTurnsCall(selection, () => {}), {
    wrapper: ({ children }) => inWorkspace(children as ReactElement, { engine, settingsStore }),
  });
  await vi.waitFor(() => expect(result.current.get().phase).toBe('listening'));
  await vi.waitFor(() => expect(composer.get().drafts['a-main']).toBe('Buy milk.'));
  // The first stream belongs to the dictation and the second to the call. Two live tracks would
  // mean that both still listen.
  expect(sound.streams.map(({ track }) => track.readyState)).toEqual(['ended', 'live']);
});
