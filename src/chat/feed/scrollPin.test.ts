/*
 * Runs single scroll events through `nextScrollPin` and checks whether the feed stays pinned and
 * whether it must be pulled to its end. Each case starts from a given pin and changes only the
 * values it names.
 */
import { expect, it } from 'vitest';
import { initialPin, nextScrollPin } from './scrollPin';

/**
 * The end position is 1500 - 500 = 1000, so the feed is exactly at its end.
 */
const atEnd = { isPinned: true, anchor: 1000, scrollHeight: 1500, clientHeight: 500 };
const away = { ...atEnd, isPinned: false };

interface Case {
  what: string;
  from?: typeof atEnd;
  top: number;
  height?: number;
  client?: number;
  active?: boolean;
  holding?: boolean;
  pinned: boolean;
  pull: boolean;
}

// When a card collapses far above the end, the end moves to 700 and the anchor with it. The
// position 600 is 100 pixels higher, but the size has changed without user input, so the feed
// stays pinned. At 970 the distance of 30 is within the 32 pixels that count as the end.
it.each<Case>([
  { what: 'content grows at the end', top: 1000, height: 1900, pinned: true, pull: true },
  { what: 'the user scrolls up by 48 pixels', top: 952, active: true, pinned: false, pull: false },
  { what: 'the user scrolls up by 47 pixels', top: 953, active: true, pinned: true, pull: false },
  { what: 'the page scrolls up without user input', top: 400, pinned: false, pull: false },
  { what: 'a card collapses near the end', top: 900, height: 1400, pinned: true, pull: false },
  { what: 'a card collapses far above the end', top: 600, height: 1200, pinned: true, pull: true },
  { what: 'the keyboard opens', top: 1000, client: 250, pinned: true, pull: true },
  {
    what: 'scroll momentum continues after sending a message',
    top: 600,
    active: true,
    holding: true,
    pinned: true,
    pull: true,
  },
  {
    what: 'content grows while the user reads earlier messages',
    from: away,
    top: 400,
    height: 1900,
    pinned: false,
    pull: false,
  },
  {
    what: 'the user scrolls back to the end',
    from: away,
    top: 970,
    active: true,
    pinned: true,
    pull: false,
  },
  {
    what: 'the first scroll event',
    from: initialPin,
    top: 0,
    height: 400,
    pinned: true,
    pull: false,
  },
])(
  'decides whether the feed stays pinned to its end: $what',
  ({ from = atEnd, top, height = 1500, client = 500, active, holding, pinned, pull }) => {
    const next = nextScrollPin(from, top, height, client, active === true, holding === true);
    expect([next.state.isPinned, next.pull]).toEqual([pinned, pull]);
    // The new sizes must be stored even without a pin, because the next event is compared with
    // them to detect growing or shrinking.
    expect(next.state).toMatchObject({ scrollHeight: height, clientHeight: client });
  },
);
