import { patchInstance } from '../../../engine/endpoints/providers';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import { useI18n } from '../../../i18n/I18nProvider';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

/** Whether the engine refused to remove a model because it is the default one. */
const isDefaultModelError = (error: unknown) =>
  error instanceof EngineError && (error.status === 409 || /default/i.test(error.message));

/** Changes one model server. Runs one action at a time and keeps the result of the last one. */
export function useServerAction(instanceId: string) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const action = useAction((error, kind) =>
    kind === 'models' && isDefaultModelError(error)
      ? t('Нельзя убрать модель по умолчанию. Сначала смените модель по умолчанию.')
      : engineErrorText(error),
  );

  const act = (kind: string, work: () => Promise<unknown>, success: string) =>
    action.run(
      kind,
      async () => {
        await work();
        await engine.refreshInstances();
      },
      success,
    );
  const save = (kind: string, fields: object, success: string) =>
    act(kind, () => patchInstance(engine.api, instanceId, fields), success);
  return { action, act, save };
}

export type ServerAction = ReturnType<typeof useServerAction>;
