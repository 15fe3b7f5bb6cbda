import type { RefObject } from 'react';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import type { BrowserDriver } from './driver';
import { gainControl } from './gainControl';

const failures = {
  take: 'Не удалось взять управление. Попробуйте ещё раз.',
  release: 'Не удалось вернуть управление боту. Попробуйте ещё раз.',
  shot: 'Снимок экрана сейчас недоступен.',
};

export type SteeringStep = keyof typeof failures;
export type Steering = ReturnType<typeof useSteering>;

/** Taking control and giving it back: one step at a time, each with its own words when it fails. */
export function useSteering(driver: BrowserDriver | null, stage: RefObject<HTMLElement | null>) {
  const { running, run, error } = useAction((failure) => (failure as Error).message);

  const step = (name: SteeringStep, work: () => Promise<unknown>) =>
    run(name, async () => {
      const hasWorked = await work().catch(() => false);
      if (hasWorked === false) throw new Error(translate(failures[name]));
    });

  async function take(): Promise<boolean> {
    const hasWorked = await step('take', async () => driver?.take() ?? false);
    // From here on keys belong to the page.
    if (hasWorked) stage.current?.focus({ preventScroll: true });
    return hasWorked;
  }

  return {
    running,
    error,
    /** Fails when the work rejects or resolves to false. */
    step,
    take,
    release: (): Promise<boolean> => step('release', async () => driver?.release() ?? false),
    /** Opens an address, taking control for it. */
    open: async (url: string): Promise<boolean> =>
      driver !== null &&
      (await gainControl(driver, take)) &&
      driver.toolbar({ type: 'navigate', url }),
  };
}
