import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBackStack } from './backStack';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A page with a simulated browser history, which starts at place A. */
function openPage() {
  const entries: unknown[] = [null];
  let at = 0;
  const windows: { name: string; end: () => void }[] = [];
  let place = 'A';
  let opened = 0;

  const go = (steps: number) => {
    if (entries[at + steps] === undefined) return;
    at += steps;
    backStack.onPopState(entries[at]);
  };
  const backStack = createBackStack(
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
  backStack.showPlace(place);

  const close = (name = windows.at(-1)?.name) => {
    const index = windows.findIndex((window) => window.name === name);
    for (const window of windows.splice(index, 1)) window.end();
  };
  const page = {
    /** A dialog with a name in capitals refuses to close when the user goes back. */
    open(name: string) {
      const goBack = () => name === name.toUpperCase() || close(name);
      windows.push({ name, end: backStack.open({ order: ++opened, goBack }) });
    },
    close,
    /** Opening a place from a dialog closes all dialogs. */
    show(next: string) {
      while (windows.length > 0) close();
      place = next;
      backStack.showPlace(next);
    },
    back: (steps = 1) => go(-steps),
    forward: () => go(1),
    see: () => [place, ...windows.map(({ name }) => name)].join(' '),
    entries,
  };
  return page;
}

test.each<[string, string]>([
  // The steps, and what the page shows after them.
  ['open:x back', 'A'],
  ['open:x open:y back', 'A x'],
  ['open:x open:y close:x back', 'A'],
  ['show:B back', 'A'],
  ['show:B open:x back back forward', 'B'],
  // Dialogs that were closed without Back leave their history entries behind.
  ['open:x open:y open:z close close close show:B open:x back', 'B'],
  ['open:x open:y open:z close close close show:B open:x back back', 'A'],
  ['show:B open:x open:y close close open:z back back', 'A'],
  ['show:B open:x open:y back close show:C back forward', 'C'],
  // Several quick presses of Back arrive as one event.
  ['open:x open:y open:z back:2', 'A x'],
  // Back can try again to close a dialog that has refused, and never skips it.
  ['show:B open:X back back back', 'B X'],
  ['show:B open:X open:y back back close back', 'A'],
])('after the steps "%s", the page shows "%s"', (steps, end) => {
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

test('closes only the topmost dialog or page on Back, whatever was opened and closed before', () => {
  const actions = ['open', 'close', 'show', 'back', 'forward'] as const;
  const length = 6;
  for (let walk = 0; walk < actions.length ** length; walk++) {
    const page = openPage();
    // What the user should see: the places that were visited up to the current one, and the
    // dialogs above it.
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
        // Back may return to a place that the user has left before. While a dialog is open, Back
        // must not change the place behind it.
        if (windows.length === 0 && page.see() !== before) places = [...places, page.see()];
      }
      const seen = [places.at(-1), ...windows].join(' ');
      if (page.see() !== seen) expect(`${done.join(' ')}: ${page.see()}`).toBe(seen);
    }
  }
});

test('keeps the browser history short after a hundred dialogs were opened and closed', () => {
  const page = openPage();
  for (let time = 0; time < 100; time++) {
    page.open('x');
    page.open('y');
    page.close();
    page.close();
  }
  expect(page.entries.length).toBeLessThan(5);
});
