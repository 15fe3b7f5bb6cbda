// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { deviceStorage, readJson } from './deviceStorage';
import { appearanceToBotColor, saveBotAppearance } from './saveBotAppearance';

const key = 'tolva-2a-bot-appearances-v1';
const violet = { family: 'violet', variant: 3 };

const changes = vi.fn();
// The listener is added once for all tests, so the mock is cleared before each one instead of
// being registered again.
window.addEventListener('tolva:bot-appearance', (event) => changes((event as CustomEvent).detail));

beforeEach(() => {
  deviceStorage.remove(key);
  changes.mockClear();
});

it("saves a bot's appearance, keeps other valid ones and drops invalid ones", () => {
  const ice = { family: 'ice', variant: 23 };
  // Only the first entry is valid: variants are whole numbers from 0 to 23, and the family must be
  // a known one. Saving rewrites the whole store, which is when the four invalid entries
  // disappear.
  const stored = {
    other: ice,
    tooHigh: { family: 'ice', variant: 24 },
    half: { family: 'ice', variant: 1.5 },
    unknown: { family: 'teal', variant: 0 },
    nothing: null,
  };
  deviceStorage.write(key, JSON.stringify(stored));

  expect(saveBotAppearance('bot', violet)).toBe(true);
  expect(readJson(deviceStorage, key)).toEqual({ other: ice, bot: violet });
  expect(changes).toHaveBeenCalledExactlyOnceWith({ botId: 'bot' });
});

// An array, a string and null are valid JSON but not a map of bots, so they count as an empty
// store, just like text that can't be parsed.
it.each(['[1]', 'no json', '"text"', 'null'])('replaces a damaged store: %s', (text) => {
  deviceStorage.write(key, text);
  saveBotAppearance('bot', violet);
  expect(readJson(deviceStorage, key)).toEqual({ bot: violet });
});

it('returns false and sends no event when saving fails', () => {
  expect(saveBotAppearance('', violet)).toBe(false);
  // Storage methods live on the prototype, so the spy is placed there to make the write fail as it
  // does when the quota is used up.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(saveBotAppearance('bot', violet)).toBe(false);
  expect(changes).not.toHaveBeenCalled();
});

it('maps only known colour families to a bot colour', () => {
  expect(appearanceToBotColor('champagne')).toBe('chrome');
  // A lookup in a plain object would find the inherited constructor property; the Map has no such
  // entry.
  expect(appearanceToBotColor('constructor')).toBeUndefined();
});
