/*
 * Chooses one of three sentences by the kind of chat and by whether it has its own model, and
 * fills in the bot's name.
 */
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { getThreadModel } from './threadModel';

interface ModelScopeNoteProps {
  bot: Bot;
  threadId: string;
}

/**
 * Gives back the text before translation, with {value0} still open.
 */
function getScopeText({ bot, threadId }: ModelScopeNoteProps): string {
  // Has to come before the check for an own model, since a choice made in the main chat is never
  // limited to that chat.
  if (threadId === getMainThreadId(bot)) {
    return 'Действует для бота {value0} и его чатов без своей модели.';
  }
  return getThreadModel(bot, threadId)
    ? 'Действует только для этого чата.'
    : 'Пока как у бота {value0}. Выбор здесь действует только для этого чата.';
}

/** Explains whether the selected model applies to this chat or to the whole bot. */
export function ModelScopeNote(place: ModelScopeNoteProps) {
  const { t } = useI18n();
  return <p className="model-scope">{t(getScopeText(place), { value0: place.bot.name })}</p>;
}
