import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createWayBack } from './wayBack';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A page with a history like the browser's. It began at place A. */
function openPage() {
  const entries: unknown[] = [null];
  let at = 0;
  const windows: { name: string; end: () => void }[] = [];
  let place = 'A';
  let opened = 0;

  const go = (steps: number) => {
    if (entries[at + steps] === undefined) return;
    at += steps;
    wayBack.arrive(entries[at]);
  };
  const wayBack = createWayBack(
    {
      get state() {
        return entries[at];
      },
      pushState: (state) => entries.splice(++at, Number.POSITIVE_INFINITY, state),
      replaceState: (state) => {
        entries[at] = state;
      },
      back: () => go(-1),
    },
    (next) => {
      place = next;
      return true;
    },
  );
  wayBack.showPlace(place);

  const close = (name = windows.at(-1)?.name) => {
    const index = windows.findIndex((window) => window.name === name);
    for (const window of windows.splice(index, 1)) window.end();
  };
  const page = {
    /** A name in capitals refuses to be closed by Back. */
    open(name: string) {
      const goBack = () => name === name.toUpperCase() || close(name);
      windows.push({ name, end: wayBack.open({ order: ++opened, goBack }) });
    },
    close,
    /** From inside a window one goes on to a place, which closes all of them. */
    show(next: string) {
      while (windows.length > 0) close();
      place = next;
      wayBack.showPlace(next);
    },
    back: (steps = 1) => go(-steps),
    forward: () => go(1),
    see: () => [place, ...windows.map(({ name }) => name)].join(' '),
    entries,
  };
  return page;
}

test.each<[string, string]>([
  // Each step with what it leads to.
  ['open:x back', 'A'],
  ['open:x open:y back', 'A x'],
  ['open:x open:y close:x back', 'A'],
  ['show:B back', 'A'],
  ['show:B open:x back back forward', 'B'],
  // What was closed otherwise has left its entries.
  ['open:x open:y open:z close close close show:B open:x back', 'B'],
  ['open:x open:y open:z close close close show:B open:x back back', 'A'],
  ['show:B open:x open:y close close open:z back back', 'A'],
  ['show:B open:x open:y back close show:C back forward', 'C'],
  // Quick presses that arrive as one.
  ['open:x open:y open:z back:2', 'A x'],
  // What refuses to close can be asked again, and lets nothing through.
  ['show:B open:X back back back', 'B X'],
  ['show:B open:X open:y back back close back', 'A'],
])('%s leads to %s', (steps, end) => {
  const page = openPage();
  for (const step of steps.split(' ')) {
    const [what, name] = step.split(':');
    if (what === 'open' || what === 'show') page[what](name ?? '');
    else if (what === 'back') page.back(Number(name ?? 1));
    else if (what === 'close') page.close(name);
    else page.forward();
    vi.runAllTimers();
  }
  expect(page.see()).toBe(end);
});

test('in whatever order things open and close, Back takes one thing from the top', () => {
  const actions = ['open', 'close', 'show', 'back', 'forward'] as const;
  const length = 6;
  for (let walk = 0; walk < actions.length ** length; walk++) {
    const page = openPage();
    // What a person has seen: the places up to this one, and the windows over it.
    let places = ['A'];
    let windows: string[] = [];
    const done: string[] = [];
    for (let step = 0, rest = walk; step < length; step++, rest = Math.floor(rest / 5)) {
      const action = actions[rest % 5] ?? 'open';
      const name = String(step);
      done.push(action);
      if (action === 'open') {
        page.open(`w${name}`);
        windows.push(`w${name}`);
      } else if (action === 'close') {
        if (windows.length === 0) break;
        page.close();
        windows.pop();
      } else if (action === 'show') {
        page.show(name);
        places.push(name);
        windows = [];
      } else if (action === 'back') {
        page.back();
        if (windows.length > 0) windows.pop();
        else if (places.length > 1) places.pop();
        else break;
      } else {
        const before = page.see();
        page.forward();
        // It may lead on to a place that was left, but never under an open window.
        if (windows.length === 0 && page.see() !== before) places = [...places, page.see()];
      }
      const seen = [places.at(-1), ...windows].join(' ');
      if (page.see() !== seen) expect(`${done.join(' ')}: ${page.see()}`).toBe(seen);
    }
  }
});

test('windows opened and closed a hundred times leave the history short', () => {
  const page = openPage();
  for (let time = 0; time < 100; time++) {
    page.open('x');
    page.open('y');
    page.close();
    page.close();
  }
  expect(page.entries.length).toBeLessThan(5);
});
