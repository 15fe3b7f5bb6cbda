import { EngineError } from '../../engine/errors';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { leasesCheck } from '../../sharing/leasesCheck';
import { sharedBotOf } from '../../sharing/sharedBots';
import type { EngineState } from '../../shell/engineState/types';
import { instanceModelOptions, isInstanceReady, isPractice } from '../instances';
import { placeOfModel } from './placeOfModel';

/** Whether a bot's own model is known to be out of reach, so that it may be moved. */
function needsModel(bot: Bot, instances: ProviderInstance[], isNew: boolean): boolean {
  const { modelSelection: chosen } = bot;
  // A bot without a choice of its own follows the engine's.
  if (!chosen || sharedBotOf(bot)) return false;
  const own = instances.find(({ instanceId }) => instanceId === chosen.instanceId);
  // Until it is known what others share, an unknown account may be one of theirs.
  if (!own) return leasesCheck.get().state === 'ok';
  // Who practises does so for want of a model.
  return !isInstanceReady(own) || (isNew && isPractice(own));
}

/**
 * Confirms a new connection, and moves the open and the default bot to it when their own model
 * cannot answer. Resolves to whether a bot was moved.
 */
export async function applyConnectedProvider(
  engine: EngineState,
  instanceId: string,
  label: string,
  /** It could not answer before. */
  isNew = true,
  /** As they were before: the engine itself may have moved those that practise, and they are told of as
   * well. */
  bots = engine.get().bots,
): Promise<boolean> {
  const { selection } = engine.get();
  const instances = await engine.refreshInstances();
  if (!instances) {
    throw new EngineError('Readiness unknown', 0, 'provider_unconfirmed');
  }
  const say = (notice: string) => {
    engine.setNotice(notice);
    return false;
  };
  const instance = instances.find((one) => one.instanceId === instanceId);
  if (!instance || !isInstanceReady(instance)) {
    return say(
      translate(
        '{value0}: вход завершён, но готовность ещё не подтверждена. Нажмите «Проверить».',
        { value0: label },
      ),
    );
  }
  const name = instance.displayName;
  const model = (instance.models.default || instanceModelOptions(instance)[0]?.id || '').trim();
  if (!model) {
    return say(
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
  engine.setNotice(describe(name, model, attempts, switched));
  return switched > 0;
}

function describe(name: string, model: string, attempts: number, switched: number): string {
  if (switched > 0) {
    const bots = translate(switched === 1 ? 'бот переключён' : 'боты переключены');
    const values = { value0: name, value1: bots, value2: model };
    return translate('{value0} подключён · {value1} на {value2}', values);
  }
  const text =
    attempts > 0
      ? '{value0} подключён, но модель не переключилась. Выберите её вручную {value1}.'
      : '{value0} подключено';
  return translate(text, { value0: name, value1: placeOfModel() });
}
