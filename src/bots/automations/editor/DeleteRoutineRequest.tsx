/*
 * Hands the deletion over to the bot, so no delete request is made here. A click closes the editor
 * and the navigation, selects the bot's main thread and leaves a sentence with the routine's name
 * as pending chat text.
 */
import type { Routine } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { getMainThreadId } from '../../../shell/engineState/threads/bots';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { pendingChatText } from '../../../shell/stores/pendingChatText';

/**
 * Opens the chat of the routine's bot with a prepared request to delete the routine. The bot
 * deletes it after the user's approval.
 */
export function DeleteRoutineRequest({
  routine,
  onClose,
}: {
  routine: Routine;
  onClose: () => void;
}) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const bot = useStore(engine, ({ bots }) => bots.find(({ id }) => id === routine.botId));
  // Without the bot's record there is no main thread to open, so the hint and the button are both
  // left out.
  if (!bot) return null;
  const openChat = () => {
    onClose();
    navigation.close();
    engine.selectThread(bot.id, getMainThreadId(bot));
    // The text is only placed in the store; this component doesn't send it.
    pendingChatText.set({ text: t('Удали рутину «{value0}»', { value0: routine.name }) });
  };
  return (
    <div className="routine-editor-463__delete">
      <p className="field__hint">{t('Удалить рутину можно в чате: попросите об этом бота.')}</p>
      <Button variant="ghost" size="sm" onClick={openChat}>
        {t('Попросить удалить')}
      </Button>
    </div>
  );
}
