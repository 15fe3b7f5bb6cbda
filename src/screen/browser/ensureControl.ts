import type { BrowserDriver } from './browserDriver';

const CHECK_INTERVAL_MS = 100;
const MAX_CHECKS = 30;

/**
 * Takes control of the browser unless the user already has it. The engine first only accepts the
 * request, so this waits until the event stream confirms the control.
 */
export async function ensureControl(
  driver: BrowserDriver,
  take: () => Promise<boolean>,
): Promise<boolean> {
  const isControlling = () => driver.state().control.controlling;
  if (isControlling()) return true;
  if (!(await take())) return false;
  for (let check = 0; check < MAX_CHECKS && !isControlling(); check += 1) {
    await new Promise((resolve) => setTimeout(resolve, CHECK_INTERVAL_MS));
  }
  return isControlling();
}
