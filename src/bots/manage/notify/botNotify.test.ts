// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import { isBotNotifyOn } from './botNotify';

beforeEach(() => localStorage.clear());

// Covers invalid JSON, a value that is no record, a flag that is not a boolean, and an entry of
// another bot.
it.each(['nonsense', '[true]', '{"a":"yes"}', '{"b":true}'])(
  'the stored value %s does not enable notifications',
  (text) => {
    localStorage.setItem('tolva-r18-bot-notify', text);
    expect(isBotNotifyOn('a')).toBe(false);
    // Plain objects inherit `toString`, so this checks that only own entries count.
    expect(isBotNotifyOn('toString')).toBe(false);
  },
);
