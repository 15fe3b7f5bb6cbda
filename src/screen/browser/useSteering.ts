import type { RefObject } from 'react';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import type { BrowserDriver } from './browserDriver';
import { ensureControl } from './ensureControl';

const errorTexts = {
  take: 'Не удалось взять управление. Попробуйте ещё раз.',
  release: 'Не удалось вернуть управление боту. Попробуйте ещё раз.',
  shot: 'Снимок экрана сейчас недоступен.',
};

export type SteeringStep = keyof typeof errorTexts;
export type Steering = ReturnType<typeof useSteering>;

/**
 * Takes control of the browser and releases it. Only one action runs at a time, and each has its
 * own error text.
 */
export function useSteering(driver: BrowserDriver | null, stage: RefObject<HTMLElement | null>) {
  const { running, run, error } = useAction((failure) => (failure as Error).message);

  const step = (name: SteeringStep, action: () => Promise<unknown>) =>
    run(name, async () => {
      const hasWorked = await action().catch(() => false);
      if (hasWorked === false) throw new Error(translate(errorTexts[name]));
    });

  async function take(): Promise<boolean> {
    const hasWorked = await step('take', async () => driver?.take() ?? false);
    // Focuses the picture of the page, so that typed keys go there.
    if (hasWorked) stage.current?.focus({ preventScroll: true });
    return hasWorked;
  }

  return {
    running,
    error,
    /** Runs an action and shows its error text if it rejects or resolves to false. */
    step,
    take,
    release: (): Promise<boolean> => step('release', async () => driver?.release() ?? false),
    /** Takes control if necessary and opens a URL. */
    open: async (url: string): Promise<boolean> =>
      driver !== null &&
      (await ensureControl(driver, take)) &&
      driver.toolbar({ type: 'navigate', url }),
  };
}
