/*
 * Picks one of three sentences that tell how far a model choice reaches, and fills in the bot's
 * name.
 */
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { ownModelOf } from './threadModel';

interface ChoiceScopeProps {
  bot: Bot;
  threadId: string;
}

/**
 * Returns the text before translation; {value0} is filled in by ChoiceScope.
 */
function scopeOf({ bot, threadId }: ChoiceScopeProps): string {
  // Checked first, since a choice in the main chat also reaches chats without their own model.
  if (threadId === getMainThreadId(bot)) {
    return 'Действует для бота {value0} и его чатов без своей модели.';
  }
  return ownModelOf(bot, threadId)
    ? 'Действует только для этого чата.'
    : 'Пока как у бота {value0}. Выбор здесь действует только для этого чата.';
}

/** Says for whom the model is chosen here. */
export function ChoiceScope(place: ChoiceScopeProps) {
  const { t } = useI18n();
  return <p className="model-scope">{t(scopeOf(place), { value0: place.bot.name })}</p>;
}
