import type { BrowserDriver } from './driver';

const LOOK_EVERY = 100;
const LOOKS = 30;

/** Takes control unless it is held. The engine tells when it is really there, not the answer. */
export async function gainControl(
  driver: BrowserDriver,
  take: () => Promise<boolean>,
): Promise<boolean> {
  const isControlling = () => driver.state().control.controlling;
  if (isControlling()) return true;
  if (!(await take())) return false;
  for (let look = 0; look < LOOKS && !isControlling(); look += 1) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY));
  }
  return isControlling();
}
