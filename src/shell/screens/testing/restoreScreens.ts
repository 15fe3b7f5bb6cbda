import { screens } from '../table';

const original = { ...screens };

/** Takes back what a test has put into the table of screens. */
export function restoreScreens(): void {
  for (const name of Object.keys(screens) as (keyof typeof screens)[]) delete screens[name];
  Object.assign(screens, original);
}
