import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { enrollThisMac } from './enrollThisMac';
import { getBridgeAdapter, type MacBridgeAdapter } from './macAdapter';
import { useMacBridgeState } from './useMacBridgeState';

const failures = {
  resume: () => translate('Не удалось возобновить доступ'),
  save: () => translate('Не удалось сохранить переключатель на этом Mac'),
  stop: () => translate('Не удалось остановить управление — закройте Tolva.app'),
};

/** This Mac as the desktop app tells it, and what its user does with it, one thing at a time. */
export function useThisMac(onChanged?: () => void) {
  const { state, refresh } = useMacBridgeState();
  // Every failure below is a sentence for the user.
  const { running, run, error } = useAction((failure) => (failure as Error).message);
  const adapter = getBridgeAdapter();

  /** Whatever came of it, the Mac is looked at again. */
  const act = (name: string, work: () => Promise<unknown>) =>
    run(name, async () => {
      try {
        await work();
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

    change(name: string, failure: keyof typeof failures, work: (mac: MacBridgeAdapter) => unknown) {
      return act(name, async () => {
        try {
          if (adapter) await work(adapter);
        } catch {
          throw new Error(failures[failure]());
        }
      });
    },

    link: (viewOnly: boolean) =>
      act('enroll', async () => {
        const label = state?.label ?? 'MacBook';
        const result = await enrollThisMac(adapter, { label, viewOnly });
        if (result.unsaved) throw new Error(failures[result.unsaved]());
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
