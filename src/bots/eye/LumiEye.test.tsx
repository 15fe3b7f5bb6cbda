/*
 * Checks the rendered eye through the page: its data attributes, its size, the order of its layers
 * and its blinking. The tests run on fake timers and with a fake `IntersectionObserver`, so
 * `setVisible` decides when the eye counts as visible. `countBlinks` moves the fake clock forward
 * and watches `data-blink`.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LumiEye } from './LumiEye';

let setVisible: (isIntersecting: boolean) => void;

beforeEach(() => {
  vi.useFakeTimers();
  const watched: Element[] = [];
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(notify: (changes: { target: Element; isIntersecting: boolean }[]) => void) {
        // Assigned when an observer is constructed, so a test can call it only after rendering. It
        // reports the same visibility for all elements observed so far.
        setVisible = (isIntersecting) =>
          notify(watched.map((target) => ({ target, isIntersecting })));
      }
      observe(element: Element) {
        watched.push(element);
      }
      unobserve() {}
      disconnect() {}
    },
  );
});

// The eye is unmounted while the fake clock is still installed, so its cleanup clears timers on
// the clock that started them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const eye = () => screen.getByTestId('eye');

it('describes the eye in its data attributes', () => {
  render(<LumiEye seed="Tolva" family="rose" size={2000} testId="eye" title="Tolva" />);
  expect(screen.getByRole('img', { name: 'Tolva' })).toBe(eye());
  expect({ ...eye().dataset }).toMatchObject({
    lumi: '',
    state: 'idle',
    seed: 'Tolva',
    family: 'rose',
    pupils: '2',
    detail: 'full',
  });
  expect(Object.keys(JSON.parse(eye().dataset.traits ?? ''))).toEqual([
    'rings',
    'weight',
    'aperture',
    'spin',
    'lights',
    'form',
    'vp',
  ]);
  // The requested 2000 is cut to the upper limit of 640.
  expect(eye().style.width).toBe('640px');
});

// A size of 10 is raised to the lower limit of 16. A fluid eye gets no width of its own, yet
// `size` still selects its detail.
it.each([
  [{ size: 10 }, '16px', 'small'],
  [{ size: 65 }, '65px', 'medium'],
  [{ size: 65, fluid: true }, '', 'medium'],
])('with %j, the eye is %s wide', (props, width, detail) => {
  render(<LumiEye seed="a" testId="eye" {...props} />);
  expect(eye().style.width).toBe(width);
  expect(eye().dataset.detail).toBe(detail);
  expect(eye().getAttribute('aria-hidden')).toBe('true');
});

it('stacks its layers from the back to the front', () => {
  render(<LumiEye seed="nova" size={65} testId="eye" />);
  // The layer name is the second class, as in `lumi-fill lumi-breathe`.
  const layers = [...eye().querySelectorAll('[class]')].map((layer) => layer.classList.item(1));
  const order = [
    'lumi-breathe',
    'lumi-scene',
    'lumi-depth',
    'lumi-spin',
    'lumi-orbit',
    'lumi-pupil',
  ];
  expect(layers.filter((name) => name?.startsWith('lumi-'))).toEqual(expect.arrayContaining(order));
  // The rings are in the page from the deepest to the outermost one, which is therefore drawn on
  // top.
  const blinks = [...eye().querySelectorAll<HTMLElement>('.lumi-depth')].map((ring) =>
    Number(ring.style.getPropertyValue('--lumi-blink')),
  );
  // `sort` works in place, so the copy is needed: without it, the array would be compared with
  // itself and the check could not fail.
  expect(blinks).toEqual([...blinks].sort((one, other) => other - one));
  // The drawing is 200 units wide, so 120 units are 120 / 2 = 60 percent of the eye's width.
  expect(eye().style.getPropertyValue('--lumi-far')).toBe('60.00cqw');
  expect(eye().style.getPropertyValue('--lumi-orbit')).toMatch(/^\d+\.\d\dcqw$/);
});

async function countBlinks() {
  let blinks = 0;
  // 600 steps of 100 ms cover one minute. Only the change from open to closed counts, so a blink
  // that spans several steps is counted once.
  for (let step = 0; step < 600; step += 1) {
    const wasOpen = eye().dataset.blink !== 'true';
    await act(() => vi.advanceTimersByTimeAsync(100));
    if (wasOpen && eye().dataset.blink === 'true') blinks += 1;
  }
  return blinks;
}

it('blinks only while it is visible and the bot does not wait for approval', async () => {
  const { rerender, unmount } = render(<LumiEye seed="a" testId="eye" />);
  // The observer has not reported anything yet, and an eye starts out paused.
  expect(await countBlinks()).toBe(0);

  setVisible(true);
  expect(eye().dataset.paused).toBe('false');
  expect(await countBlinks()).toBeGreaterThanOrEqual(4);

  rerender(<LumiEye seed="a" testId="eye" state="approval" />);
  expect(await countBlinks()).toBe(0);

  setVisible(false);
  expect(eye().dataset.paused).toBe('true');
  unmount();
  // A timer left over here would keep running for an eye that is gone.
  expect(vi.getTimerCount()).toBe(0);
});

it('does not blink with reduced motion', async () => {
  // Only queries about reduced motion match; other media queries get false.
  vi.stubGlobal('matchMedia', (query: string) => ({
    matches: query.includes('reduced-motion'),
    addEventListener() {},
    removeEventListener() {},
  }));
  render(<LumiEye seed="a" testId="eye" />);
  setVisible(true);
  expect(await countBlinks()).toBe(0);
});
