// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SimulatedWindows } from './testing/simulatedWindows';

let simulation: SimulatedWindows;
const settle = () => vi.advanceTimersByTimeAsync(100);

beforeEach(() => {
  vi.useFakeTimers();
  simulation = new SimulatedWindows();
});
afterEach(async () => {
  simulation.closeAll();
  await settle();
  // A watchdog that is still running after its window has closed would make the test fail here.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

it('shares one connection between all windows and delivers every event to each once', async () => {
  const windows = [simulation.open('ann'), simulation.open('ann'), simulation.open('ann')];
  await settle();
  expect(simulation.lines.size).toBe(1);
  simulation.publish(3);
  await settle();
  for (const { heard } of windows) expect(heard).toEqual(['1', '2', '3']);
});

// A closing window tells the others at once, so 100 ms are enough. A killed or frozen one is
// noticed only by its silence: up to 5 seconds until it is asked and 5 more until it counts as
// closed, so 12 seconds cover both.
it.each([
  ['closed', 'close', 100],
  ['terminated', 'kill', 12_000],
  ['frozen', 'hang', 12_000],
] as const)(
  'continues in another window when the connected window is %s',
  async (_, end, within) => {
    const [reader, ...others] = [
      simulation.open('ann'),
      simulation.open('ann'),
      simulation.open('ann'),
    ];
    await settle();
    simulation.publish(1);
    await settle();
    reader?.[end]();
    simulation.publish(2);
    await vi.advanceTimersByTimeAsync(within);
    simulation.publish(1);
    await settle();
    for (const { heard } of others) expect(heard).toEqual(['1', '2', '3', '4']);
    // A frozen window cannot close its own connection, so that one remains beside the new one.
    expect(simulation.lines.size).toBe(end === 'hang' ? 2 : 1);
  },
);

it('lets no visible window listen to a hidden one, which the engine does not count as a user', async () => {
  // The window reads document.hidden once, when it makes its ID, so the mock has to be true only
  // while the first window opens.
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const hidden = simulation.open('ann');
  isHidden.mockReturnValue(false);
  const visible = simulation.open('ann');
  await settle();
  expect(simulation.lines.size).toBe(1);
  // One connection alone does not show who holds it. If the visible window had been listening, it
  // would not notice the loss within 100 ms and would miss the event.
  hidden.kill();
  simulation.publish(1);
  await settle();
  expect(visible.heard).toEqual(['1']);
});

it('recovers events that the connected window did not forward', async () => {
  const [, other] = [simulation.open('ann'), simulation.open('ann')];
  await settle();
  // The gap shows only when a later message names a previous event that the window does not have,
  // so more than one event is published.
  simulation.loseNextMessage();
  simulation.publish(3);
  await settle();
  expect(other?.heard).toEqual(['1', '2', '3']);
});

it.each([
  ["another user's window", 'ann', 'bob'],
  ['another window if the engine does not identify the user', undefined, undefined],
])('shares no connection with %s', async (_, ...sessions) => {
  const windows = sessions.map((session) => simulation.open(session));
  await settle();
  simulation.publish(2);
  await settle();
  expect(simulation.lines.size).toBe(2);
  for (const { heard } of windows) expect(heard).toEqual(['1', '2']);
});

it('delivers every event once and in order while windows open and close', async () => {
  // Each run passes its seed to the simulation, and a failure names it.
  for (let seed = 1; seed <= 60; seed += 1) {
    simulation.closeAll();
    simulation = new SimulatedWindows(seed);
    const openWindows = [simulation.open('ann')];
    for (let step = 0; step < 60; step += 1) {
      const chance = simulation.random();
      if (chance < 0.1) openWindows.push(simulation.open('ann'));
      else if (chance < 0.2)
        openWindows[Math.floor(simulation.random() * openWindows.length)]?.close();
      else if (chance < 0.23)
        openWindows[Math.floor(simulation.random() * openWindows.length)]?.kill();
      else simulation.publish(Math.ceil(simulation.random() * 4));
      await vi.advanceTimersByTimeAsync(simulation.random() * 12);
    }
    // Longer than the two silent periods of 5 seconds after which a killed window is replaced.
    await vi.advanceTimersByTimeAsync(15_000);
    for (const { heard, isOpen, begin } of openWindows) {
      // A window expects only the events after its beginning: with begin 4 and last 7, these are
      // 5, 6 and 7.
      const all = Array.from({ length: simulation.last - begin }, (_, at) => `${begin + at + 1}`);
      if (isOpen) expect(heard, `seed ${seed}`).toEqual(all);
    }
    // There may be none at all, if every window has been closed.
    expect(simulation.lines.size).toBeLessThan(2);
  }
});
