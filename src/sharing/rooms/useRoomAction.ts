import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { useAction } from '../../shell/kit/useAction';

export const showRoomError = (): void => showToast(translate('r20a.error'));

/** Runs one thing at a time, and says when it did not work. */
export function useRoomAction() {
  const { running, run } = useAction();
  return {
    isBusy: running !== null,
    /** Resolves to whether it worked. */
    run: (work: () => Promise<unknown>): Promise<boolean> =>
      run('room', () =>
        work().catch((failure) => {
          showRoomError();
          throw failure;
        }),
      ),
  };
}
