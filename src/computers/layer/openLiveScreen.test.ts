// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { parseComputerList } from '../shared/computerRecord';
import { openLiveScreenForBot, pickLiveTarget } from './openLiveScreen';

/**
 * Scores 2 when awake: nothing for its status, plus its place in the order of types.
 */
const browser = { computerId: 'b', type: 'cloud_browser', status: 'online' };

/**
 * Scores 10: the first type adds 0, but not being awake adds 10, so any awake computer of a known
 * type comes first.
 */
const asleep = { computerId: 'c', type: 'cloud_computer', status: 'sleeping' };

/**
 * Scores 0, the best possible, and so beats the browser.
 */
const awake = { computerId: 'd', type: 'cloud_computer', status: 'online' };

/**
 * Awake, but without a screen, so it is filtered out before the scores count.
 */
const hidden = { ...awake, computerId: 'e', capabilities: { liveScreen: false } };

// In the last case even the binding to "e" doesn't help, because the bound computer is looked up
// among the remaining candidates only.
test.each([
  ['one that is awake', [asleep, browser], null, 'b'],
  ['the one assigned to the bot, even if it is asleep', [browser, asleep], 'c', 'c'],
  ['a computer before a browser', [browser, awake], null, 'd'],
  [
    'none if no computer with a screen is online',
    [hidden, { ...awake, status: 'offline' }],
    'e',
    undefined,
  ],
])('chooses the computer for the live screen: %s', (_, computers, bound, expected) => {
  const activeBinding = bound ? { mode: 'auto', computerId: bound } : null;
  const list = parseComputerList({ computers, activeBinding });
  expect(pickLiveTarget(list)?.computerId).toBe(expected);
});

// The last column is the view named in the page event; undefined means that no event was sent. A
// server without a screen still counts as a computer, so it leads to "where" and not to "legacy".
test.each([
  ['a computer that is awake', { computers: [awake] }, false, 'screen', 'live'],
  ['no computer', {}, false, 'legacy', undefined],
  ['a server without a screen', { computers: [hidden] }, false, 'where', 'where'],
  ['no computer in the cloud', {}, true, 'where', 'where'],
  ['a list that cannot be loaded', null, false, 'legacy', undefined],
  ['a list that cannot be loaded in the cloud', null, true, 'where', 'where'],
])(
  'opens the live screen or the right alternative with %s',
  async (_, answer, isOnCloud, way, view) => {
    const opened = vi.fn();
    const stop = onPageEvent('tolva:t21', opened);
    // Stands in for the request: null as the answer makes it fail.
    const list = async () => {
      if (!answer) throw new Error('down');
      return parseComputerList(answer);
    };
    expect(await openLiveScreenForBot('x', list, isOnCloud)).toBe(way);
    expect(opened.mock.calls[0]?.[0]?.view).toBe(view);
    stop();
  },
);
