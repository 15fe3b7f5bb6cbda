import { screens } from '../screenRegistry';

const original = { ...screens };

/** Restores the screens that a test has replaced. */
export function restoreScreens(): void {
  for (const name of Object.keys(screens) as (keyof typeof screens)[]) delete screens[name];
  Object.assign(screens, original);
}
