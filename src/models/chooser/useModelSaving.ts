import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';

/** Saves one selection at a time. `saving` is the name of the selection that is being saved. */
export function useModelSaving(save: (selection: ModelSelection) => Promise<boolean>) {
  const { t } = useI18n();
  const { running: saving, run, error, setError } = useAction();

  /** Resolves to whether the engine has accepted the selection. */
  async function choose(selection: ModelSelection, name: string): Promise<boolean> {
    let isSaved = false;
    const hasRun = await run(name, async () => {
      isSaved = await save(selection);
    });
    if (hasRun && !isSaved) setError(t('Сервер не сохранил модель. Повторите попытку.'));
    return isSaved;
  }
  return { saving, error, setError, choose };
}
