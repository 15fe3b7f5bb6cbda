import { expect, it } from 'vitest';
import { chooseRootScreen, keepsSignInOpen } from './rootScreen';

it('keeps the sign-in page open while a sign-in is being checked', () => {
  let isHeld = false;
  const screens = (['loading', 'pairing', 'loading', 'connected', 'loading'] as const).map(
    (phase) => {
      isHeld = keepsSignInOpen(phase, isHeld);
      return chooseRootScreen(phase, isHeld);
    },
  );
  expect(screens).toEqual(['boot', 'signIn', 'signIn', 'workspace', 'boot']);
  expect(chooseRootScreen('loading', false)).toBe('boot');
});
