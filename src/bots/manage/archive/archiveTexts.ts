/*
 * Picks the sentence a user reads when a bot cannot be archived or permanently deleted, and
 * decides whether a typed name confirms the deletion. The bot's own flags can give a refusal
 * without any error; after a failed request the status, message or code selects the sentence, and
 * what is not recognised goes to the general engine text. The constants hold the Russian source
 * texts, which are translated only when a function returns them.
 */
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Bot } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';

const mainBotText = 'Основного Tolva нельзя архивировать';
const chiefOfStaffText =
  'Сначала выберите другого Chief of Staff. Этого бота нельзя скрыть, пока он управляет командой.';

/** Returns why the bot cannot be archived, or null if it can. */
export function archiveRefusal({
  isDefault,
  chiefOfStaff,
}: Pick<Bot, 'isDefault' | 'chiefOfStaff'>): string | null {
  if (isDefault) return translate(mainBotText);
  return chiefOfStaff ? translate(chiefOfStaffText) : null;
}

export function archiveErrorText(
  error: unknown,
  bot: Pick<Bot, 'isDefault' | 'chiefOfStaff'>,
): string {
  // Only status 400 is read as a refusal to archive; other statuses keep their general text, even
  // if the message mentions the chief of staff.
  if (error instanceof EngineError && error.status === 400) {
    const reason = error.message.toLowerCase();
    // The message is a second source beside the flag, so the reason is still found if the bot
    // record does not show it. This test comes first, so a bot that is both default and chief of
    // staff gets the main bot's text.
    if (bot.isDefault || reason.includes("can't be deleted or archived"))
      return translate(mainBotText);
    if (bot.chiefOfStaff || reason.includes('chief of staff')) return translate(chiefOfStaffText);
  }
  return engineErrorText(error);
}

const botNotFoundText = 'Бот уже удалён или не найден. Обновите список.';
/**
 * The keys are the engine's error codes and must match them exactly, including case.
 */
const deleteErrorTexts = new Map([
  [
    'bot_must_be_archived_first',
    'Сначала перенесите бота в архив: удалить навсегда можно только оттуда.',
  ],
  ['bot_busy', 'Бот сейчас работает. Дождитесь конца или нажмите «Остановить» и повторите.'],
  ['bot_delete_in_progress', 'Удаление уже идёт, подождите несколько секунд'],
  ['bot_mutation_in_flight', 'Настройки бота сохраняются, повторите через несколько секунд'],
  ['incomplete_bot_state', 'Не удалось проверить состояние бота, попробуйте ещё раз'],
  ['confirm_name_mismatch', 'Имя не совпадает. Введите имя бота точно так, как оно написано.'],
  ['default_bot_protected', 'Основного Tolva нельзя удалить'],
  ['chief_of_staff_protected', 'Сначала выберите другого Chief of Staff.'],
  ['bot_not_found', botNotFoundText],
]);

export function deleteForeverErrorText(error: unknown): string {
  // Other errors have no engine code or status to look up.
  if (!(error instanceof EngineError)) return engineErrorText(error);
  const text =
    deleteErrorTexts.get(error.code ?? '') ?? (error.status === 404 ? botNotFoundText : null);
  return text ? translate(text) : engineErrorText(error);
}

/**
 * Returns the bot's name exactly as the engine stores it. The displayed name may differ slightly,
 * for example in its spaces.
 */
export const getExactName = ({ name, rawName }: Pick<Bot, 'name' | 'rawName'>): string =>
  rawName ?? name;

/** The comparison is exact on purpose, to prevent accidental deletions. */
export const confirmNameMatches = (typed: string, name: string): boolean =>
  name !== '' && typed === name;
