import { EngineError } from '../../engine/errors';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { leasesCheck } from '../../sharing/leasesCheck';
import { sharedBotOf } from '../../sharing/sharedBots';
import type { EngineState } from '../../shell/engineState/types';
import { instanceModelOptions, isInstanceReady, isPractice } from '../instances';
import { getModelPickerLocation } from './modelPickerLocation';

/**
 * Whether the bot's current model is known to be unavailable, so that the bot may be moved to
 * another one.
 */
function needsModel(bot: Bot, instances: ProviderInstance[], isNew: boolean): boolean {
  const { modelSelection: chosen } = bot;
  // A bot without a model of its own uses the engine's default. The sponsor chooses the model of
  // a lent bot.
  if (!chosen || sharedBotOf(bot)) return false;
  const currentInstance = instances.find(({ instanceId }) => instanceId === chosen.instanceId);
  // The account may belong to the sponsor of a lent bot. This is only certain once the list of
  // lent bots has loaded.
  if (!currentInstance) return leasesCheck.get().state === 'ok';
  // The practice model is only a substitute until the first real provider is connected.
  return !isInstanceReady(currentInstance) || (isNew && isPractice(currentInstance));
}

/**
 * Shows the result of a new connection. If the open bot or the default bot has no working model,
 * switches it to the new provider. Resolves to whether a bot was switched.
 */
export async function applyConnectedProvider(
  engine: EngineState,
  instanceId: string,
  label: string,
  /** Whether the provider could not answer before. */
  isNew = true,
  /**
   * The bots as they were before the provider was connected. The engine may have switched some of
   * them itself, and the notice counts these too.
   */
  bots = engine.get().bots,
): Promise<boolean> {
  const { selection } = engine.get();
  const instances = await engine.refreshInstances();
  if (!instances) {
    throw new EngineError('Readiness unknown', 0, 'provider_unconfirmed');
  }
  const showNotice = (notice: string) => {
    engine.setNotice(notice);
    return false;
  };
  const instance = instances.find((one) => one.instanceId === instanceId);
  if (!instance || !isInstanceReady(instance)) {
    return showNotice(
      translate(
        '{value0}: вход завершён, но готовность ещё не подтверждена. Нажмите «Проверить».',
        { value0: label },
      ),
    );
  }
  const name = instance.displayName;
  const model = (instance.models.default || instanceModelOptions(instance)[0]?.id || '').trim();
  if (!model) {
    return showNotice(
      translate(
        '{value0} подключён · выберите модель вручную: у провайдера нет модели по умолчанию',
        { value0: name },
      ),
    );
  }
  const candidates = new Set([
    bots.find(({ id }) => id === selection?.botId),
    bots.find(({ isDefault }) => isDefault),
  ]);
  let [attempts, switched] = [0, 0];
  for (const bot of candidates) {
    const threadId = bot?.mainThreadId ?? bot?.threadId;
    if (!bot || !threadId || !needsModel(bot, instances, isNew)) continue;
    attempts += 1;
    if (await engine.saveModel(bot.id, threadId, { instanceId, model })) switched += 1;
  }
  engine.setNotice(describeResult(name, model, attempts, switched));
  return switched > 0;
}

function describeResult(name: string, model: string, attempts: number, switched: number): string {
  if (switched > 0) {
    const bots = translate(switched === 1 ? 'бот переключён' : 'боты переключены');
    const values = { value0: name, value1: bots, value2: model };
    return translate('{value0} подключён · {value1} на {value2}', values);
  }
  const text =
    attempts > 0
      ? '{value0} подключён, но модель не переключилась. Выберите её вручную {value1}.'
      : '{value0} подключено';
  return translate(text, { value0: name, value1: getModelPickerLocation() });
}
