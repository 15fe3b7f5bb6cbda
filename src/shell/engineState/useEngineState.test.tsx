/*
 * Mounts a page on a fake engine and counts how often two components render, to show that streamed
 * text redraws only its reader. `Bots` and `Answer` read different values of the same store, so
 * their counters can move independently.
 */
import { act, render } from '@testing-library/react';
import { StrictMode } from 'react';
import { expect, it } from 'vitest';
import { useStore } from '../kit/useStore';
import { createEngineState } from './createEngineState';
import type { EngineEnvironment } from './environment';
import { makeEngine, runtime, settle, textDelta } from './testEngine';
import type { EngineState } from './types';
import { useEngineState } from './useEngineState';

/**
 * Kept outside the components, so that the counts last across renders.
 */
const drawn = { bots: 0, answer: 0 };

function Bots({ engine }: { engine: EngineState }) {
  drawn.bots += 1;
  return useStore(engine, (state) => state.bots).map((bot) => bot.name);
}

function Answer({ engine }: { engine: EngineState }) {
  drawn.answer += 1;
  return useStore(engine, (state) => state.selectedStream)[0]?.text;
}

function Page({ outside }: { outside: EngineEnvironment }) {
  const engine = useEngineState(() => createEngineState(outside));
  return (
    <>
      <Bots engine={engine} />: <Answer engine={engine} />
    </>
  );
}

it('starts once, rerenders only changed parts, and stops when unmounted', async () => {
  const { outside, page, calls } = makeEngine();
  // In development, `StrictMode` runs effects, cleans them up and runs them again. The two
  // expectations of 1 below therefore also cover a start, stop and second start.
  const { container, unmount } = render(<Page outside={outside} />, { wrapper: StrictMode });
  await act(settle);
  expect(page.streams).toBe(1);
  expect(calls.getSession).toHaveBeenCalledTimes(1);

  act(() => page.emit(runtime('turn.started'), textDelta('one')));
  // A copy, since the components keep changing `drawn` itself.
  const before = { ...drawn };
  for (const word of [' two', ' three']) {
    act(() => {
      page.emit(textDelta(word));
      page.drawFrame();
    });
  }
  // The bot names `a` and `b` are rendered as an array, which React joins without a separator.
  expect(container.textContent).toBe('ab: one two three');
  expect(drawn.bots).toBe(before.bots);
  expect(drawn.answer).toBeGreaterThan(before.answer);

  unmount();
  expect(page.stream).toBeNull();
});
