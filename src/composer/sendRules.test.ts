/*
 * Checks the sending rule and the priority of the hints, each starting from a state in which
 * nothing stands in the way.
 */
import { expect, it } from 'vitest';
import { getComposerHint, isSendAllowed } from './sendRules';

const free = {
  hasContent: true,
  isOffline: false,
  isUploading: false,
  hasNoModel: false,
  isStarterBlocked: false,
};

it.each([
  [{}, true],
  [{ hasContent: false }, false],
  [{ isUploading: true }, false],
  [{ hasNoModel: true }, false],
  [{ isStarterBlocked: true }, false],
  [{ hasNoModel: true, isUploading: true, isOffline: true }, true],
  [{ hasContent: false, isOffline: true }, false],
])('with %j sending is allowed: %s', (change, isAllowed) => {
  expect(isSendAllowed({ ...free, ...change })).toBe(isAllowed);
});

it('shows the hint for the most important reason', () => {
  const idle = { ...free, worksUntilDone: false, isBusy: false };
  // Runs from the weakest reason to the strongest. Each step below adds one more, so index 2 holds
  // isBusy, isUploading and isOffline together.
  const reasons = ['isBusy', 'isUploading', 'isOffline', 'worksUntilDone', 'hasNoModel'];
  const hints = reasons.map((_, at) => {
    const held = Object.fromEntries(reasons.slice(0, at + 1).map((name) => [name, true]));
    return getComposerHint({ ...idle, ...held });
  });
  // Five different hints prove that each added reason replaces the hint of the weaker ones.
  expect(new Set(hints).size).toBe(reasons.length);
  expect(getComposerHint(idle)).toBeNull();
});
