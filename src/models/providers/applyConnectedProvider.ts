import { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../../shell/engineState/types';
import { instanceModelOptions, isInstanceReady } from '../instances';

/**
 * Confirms a new connection, and moves the open and the default bot to it when their own model
 * cannot answer.
 */
export async function applyConnectedProvider(
  engine: EngineState,
  instanceId: string,
  label: string,
): Promise<void> {
  const instances = await engine.refreshInstances();
  if (!instances) {
    throw new EngineError('Readiness unknown', 0, 'provider_unconfirmed');
  }
  const instance = instances.find((one) => one.instanceId === instanceId);
  if (!instance || !isInstanceReady(instance)) {
    const text =
      '{value0}: вход завершён, но движок ещё не подтвердил готовность. Нажмите «Проверить».';
    return engine.setNotice(translate(text, { value0: label }));
  }
  const name = instance.displayName;
  const model = (instance.models.default || instanceModelOptions(instance)[0]?.id || '').trim();
  if (!model) {
    const text =
      '{value0} подключён · выберите модель вручную: у провайдера нет модели по умолчанию';
    return engine.setNotice(translate(text, { value0: name }));
  }
  const { bots, selection } = engine.get();
  const candidates = new Set([
    bots.find(({ id }) => id === selection?.botId),
    bots.find(({ isDefault }) => isDefault),
  ]);
  let [attempts, switched] = [0, 0];
  for (const bot of candidates) {
    const own = instances.find((one) => one.instanceId === bot?.modelSelection?.instanceId);
    const threadId = bot?.mainThreadId ?? bot?.threadId;
    // A bot without a choice of its own follows the engine's.
    if (!bot?.modelSelection || !threadId || (own && isInstanceReady(own))) continue;
    attempts += 1;
    if (await engine.saveModel(bot.id, threadId, { instanceId, model })) switched += 1;
  }
  engine.setNotice(describe(name, model, attempts, switched));
}

function describe(name: string, model: string, attempts: number, switched: number): string {
  if (switched > 0) {
    const bots = translate(switched === 1 ? 'бот переключён' : 'боты переключены');
    const values = { value0: name, value1: bots, value2: model };
    return translate('{value0} подключён · {value1} на {value2}', values);
  }
  const text =
    attempts > 0
      ? '{value0} подключён, но модель не переключилась. Выберите её вручную в заголовке чата.'
      : '{value0} подключено';
  return translate(text, { value0: name });
}
