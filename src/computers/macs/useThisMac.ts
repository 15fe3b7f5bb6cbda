/*
 * Joins the polled bridge state with the actions that change it. Both `change` and `link` go
 * through `runAndRefresh`, which runs the action, reloads the state and then notifies the caller.
 * Failures are thrown as errors with translated messages, which `useAction` turns into the `error`
 * that is returned.
 */
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { enrollThisMac } from './enrollThisMac';
import { getBridgeAdapter, type MacBridgeAdapter } from './macBridgeAdapter';
import { useMacBridgeState } from './useMacBridgeState';

const errorTexts = {
  resume: () => translate('Не удалось возобновить доступ'),
  save: () => translate('Не удалось сохранить переключатель на этом Mac'),
  stop: () => translate('Не удалось остановить управление — закройте Tolva.app'),
};

/** The state and actions of this Mac. Only one action runs at a time. */
export function useThisMac(onChanged?: () => void) {
  const { state, refresh } = useMacBridgeState();
  // All errors below have translated messages.
  const { running, run, error } = useAction((failure) => (failure as Error).message);
  const adapter = getBridgeAdapter();

  /** Reloads the state afterwards, whether the action has worked or not. */
  const runAndRefresh = (name: string, action: () => Promise<unknown>) =>
    run(name, async () => {
      // An action that fails halfway may still have changed something, so the reload must not
      // depend on success. `refresh` catches a failed read itself, so the action's own error still
      // reaches `run`.
      try {
        await action();
      } finally {
        await refresh();
        onChanged?.();
      }
    });

  return {
    adapter,
    state,
    running,
    error,

    change(
      name: string,
      errorKey: keyof typeof errorTexts,
      action: (mac: MacBridgeAdapter) => unknown,
    ) {
      return runAndRefresh(name, async () => {
        try {
          if (adapter) await action(adapter);
        } catch {
          // The message is shown to the user as it is, so the bridge's own error is replaced by
          // the text for `errorKey`.
          throw new Error(errorTexts[errorKey]());
        }
      });
    },

    link: (viewOnly: boolean) =>
      runAndRefresh('enroll', async () => {
        const label = state?.label ?? 'MacBook';
        const result = await enrollThisMac(adapter, { label, viewOnly });
        // Checked before `ok`, so a switch that was not saved is reported even if the result also
        // says that linking worked.
        if (result.unsaved) throw new Error(errorTexts[result.unsaved]());
        if (result.ok) return;
        throw new Error(
          translate('Не удалось подключить Mac ({value0}). Сессия на телефоне не затронута.', {
            value0: result.error ?? '—',
          }),
        );
      }),
  };
}

export type ThisMac = ReturnType<typeof useThisMac>;
