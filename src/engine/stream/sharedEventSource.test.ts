// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SimulatedWindows } from './testing/simulatedWindows';

let played: SimulatedWindows;
const rest = () => vi.advanceTimersByTimeAsync(100);

beforeEach(() => {
  vi.useFakeTimers();
  played = new SimulatedWindows();
});
afterEach(async () => {
  played.closeAll();
  await rest();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

it('shares one connection between all windows and delivers every event to each once', async () => {
  const windows = [played.open('ann'), played.open('ann'), played.open('ann')];
  await rest();
  expect(played.lines.size).toBe(1);
  played.publish(3);
  await rest();
  for (const { heard } of windows) expect(heard).toEqual(['1', '2', '3']);
});

it.each([
  ['closed', 'close', 100],
  ['killed', 'kill', 12_000],
  ['stuck', 'hang', 12_000],
] as const)(
  'continues in another window when the connected window is %s',
  async (_, end, within) => {
    const [reader, ...others] = [played.open('ann'), played.open('ann'), played.open('ann')];
    await rest();
    played.publish(1);
    await rest();
    reader?.[end]();
    played.publish(2);
    await vi.advanceTimersByTimeAsync(within);
    played.publish(1);
    await rest();
    for (const { heard } of others) expect(heard).toEqual(['1', '2', '3', '4']);
    expect(played.lines.size).toBe(end === 'hang' ? 2 : 1);
  },
);

it('recovers events that the connected window did not forward', async () => {
  const [, other] = [played.open('ann'), played.open('ann')];
  await rest();
  played.loseNextMessage();
  played.publish(3);
  await rest();
  expect(other?.heard).toEqual(['1', '2', '3']);
});

it.each([
  ['another person', 'ann', 'bob'],
  ['an engine that does not say who listens', undefined, undefined],
])('shares no connection with %s', async (_, ...sessions) => {
  const windows = sessions.map((session) => played.open(session));
  await rest();
  played.publish(2);
  await rest();
  expect(played.lines.size).toBe(2);
  for (const { heard } of windows) expect(heard).toEqual(['1', '2']);
});

it('delivers every event once and in order while windows open and close', async () => {
  for (let seed = 1; seed <= 60; seed += 1) {
    played.closeAll();
    played = new SimulatedWindows(seed);
    const begun = [played.open('ann')];
    for (let step = 0; step < 60; step += 1) {
      const chance = played.random();
      if (chance < 0.1) begun.push(played.open('ann'));
      else if (chance < 0.2) begun[Math.floor(played.random() * begun.length)]?.close();
      else if (chance < 0.23) begun[Math.floor(played.random() * begun.length)]?.kill();
      else played.publish(Math.ceil(played.random() * 4));
      await vi.advanceTimersByTimeAsync(played.random() * 12);
    }
    await vi.advanceTimersByTimeAsync(15_000);
    for (const { heard, isOpen, begin } of begun) {
      const all = Array.from({ length: played.last - begin }, (_, at) => `${begin + at + 1}`);
      if (isOpen) expect(heard, `seed ${seed}`).toEqual(all);
    }
    expect(played.lines.size).toBeLessThan(2);
  }
});
