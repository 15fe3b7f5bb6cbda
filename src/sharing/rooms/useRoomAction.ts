import { useRef, useState } from 'react';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';

export const showRoomError = (): void => showToast(translate('r20a.error'));

/** Runs one thing at a time, and says when it did not work. */
export function useRoomAction() {
  // Two presses may come before the next drawing.
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);

  /** Resolves to whether it worked. */
  async function run(work: () => Promise<unknown>): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setIsBusy(true);
    try {
      await work();
      return true;
    } catch {
      showRoomError();
      return false;
    } finally {
      isRunning.current = false;
      setIsBusy(false);
    }
  }
  return { isBusy, run };
}
