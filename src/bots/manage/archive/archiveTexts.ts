import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Bot } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';

const isMain = 'Основного Tolva нельзя архивировать';
const isChief =
  'Сначала выберите другого Chief of Staff. Этого бота нельзя скрыть, пока он управляет командой.';

/** Why the bot has to stay in the list; null when it may go. */
export function archiveRefusal({
  isDefault,
  chiefOfStaff,
}: Pick<Bot, 'isDefault' | 'chiefOfStaff'>): string | null {
  if (isDefault) return translate(isMain);
  return chiefOfStaff ? translate(isChief) : null;
}

export function archiveErrorText(
  failure: unknown,
  bot: Pick<Bot, 'isDefault' | 'chiefOfStaff'>,
): string {
  if (failure instanceof EngineError && failure.status === 400) {
    const reason = failure.message.toLowerCase();
    if (bot.isDefault || reason.includes("can't be deleted or archived")) return translate(isMain);
    if (bot.chiefOfStaff || reason.includes('chief of staff')) return translate(isChief);
  }
  return engineErrorText(failure);
}

const isGone = 'Бот уже удалён или не найден. Обновите список.';
const deleteFailures = new Map([
  [
    'bot_must_be_archived_first',
    'Сначала перенесите бота в архив: удалить навсегда можно только оттуда.',
  ],
  ['bot_busy', 'Бот сейчас работает. Дождитесь конца или нажмите «Стоп» и повторите.'],
  ['bot_delete_in_progress', 'Удаление уже идёт, подождите несколько секунд'],
  ['bot_mutation_in_flight', 'Настройки бота сохраняются, повторите через несколько секунд'],
  ['incomplete_bot_state', 'Не удалось проверить состояние бота, попробуйте ещё раз'],
  ['confirm_name_mismatch', 'Имя не совпадает. Введите имя бота точно так, как оно написано.'],
  ['default_bot_protected', 'Основного Tolva нельзя удалить'],
  ['chief_of_staff_protected', 'Сначала выберите другого Chief of Staff.'],
  ['bot_not_found', isGone],
]);

export function deleteForeverErrorText(failure: unknown): string {
  if (!(failure instanceof EngineError)) return engineErrorText(failure);
  const text = deleteFailures.get(failure.code ?? '') ?? (failure.status === 404 ? isGone : null);
  return text ? translate(text) : engineErrorText(failure);
}

/** The name as the engine knows it: the one on the screen may have been tidied up. */
export const exactName = ({ name, rawName }: Pick<Bot, 'name' | 'rawName'>): string =>
  rawName ?? name;

/** Nothing is forgiven here: the typed name stands for a second thought. */
export const confirmNameMatches = (typed: string, name: string): boolean =>
  name !== '' && typed === name;
