/*
 * Tests the timing rules of the scroll intent with a clock that moves only when a test changes it,
 * so limits can be checked to the millisecond.
 */
import { expect, it } from 'vitest';
import { createScrollIntent } from './scrollIntent';

function createIntent() {
  const clock = { now: 10_000 };
  return { clock, intent: createScrollIntent(() => clock.now) };
}

it('adds up touch movements of the same gesture and direction', () => {
  const { clock, intent } = createIntent();
  expect(intent.touch(30)).toBe(false);
  clock.now += 299;
  // 30 + 18 reaches the limit of 48 pixels. After a pause of 301 ms the sum restarts at 47, then
  // goes to 27 and back to 47.
  expect(intent.touch(18)).toBe(true);
  clock.now += 301;
  expect(intent.touch(47)).toBe(false);
  expect(intent.touch(-20)).toBe(false);
  expect(intent.touch(20)).toBe(false);
});

it('treats a scroll as made by the user until 160 ms after a press or drag', () => {
  const { clock, intent } = createIntent();
  expect(intent.isActive()).toBe(false);
  intent.press();
  clock.now += 160;
  expect(intent.isActive()).toBe(true);
  clock.now += 1;
  expect(intent.isActive()).toBe(false);
  intent.drag(true);
  clock.now += 5000;
  expect(intent.isActive()).toBe(true);
  // Releasing the scrollbar counts as a press, so the 160 ms start again here.
  intent.drag(false);
  clock.now += 161;
  expect(intent.isActive()).toBe(false);
});

it('after a send, ignores leftover wheel momentum but not a new gesture', () => {
  const { clock, intent } = createIntent();
  intent.wheel(80);
  clock.now += 100;
  intent.hold();
  // Each ignored event extends the momentum, so the gaps of 100 ms stay below 300 ms.
  for (let event = 0; event < 4; event += 1) {
    clock.now += 100;
    expect(intent.wheel(80)).toBe(false);
  }
  expect(intent.isHolding()).toBe(true);

  const { clock: later, intent: calm } = createIntent();
  calm.hold();
  later.now += 100;
  expect(calm.wheel(50)).toBe(true);
});
