import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { useAction } from '../../shell/kit/useAction';

export const showRoomError = (): void => showToast(translate('r20a.error'));

/** Runs one request at a time and shows a toast if it fails. */
export function useRoomAction() {
  const { running, run } = useAction();
  return {
    isBusy: running !== null,
    /** Resolves to whether it succeeded. */
    run: (work: () => Promise<unknown>): Promise<boolean> =>
      run('room', () =>
        work().catch((failure) => {
          showRoomError();
          throw failure;
        }),
      ),
  };
}
