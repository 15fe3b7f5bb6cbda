import { appendToDraft, focusComposer } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import './ImportedChatNote.css';

/**
 * Replaces the composer in a chat that was imported from another assistant. Such a chat is
 * read-only, but the user can ask the bot about it in another thread.
 */
export function ImportedChatNote() {
  const { t } = useI18n();
  const { engine, composer } = useChat();
  const thread = useStore(engine, (state) => state.selectedTask);
  if (!thread?.importedFrom) return null;
  const ask = () => {
    const threadId = openWritableThread(engine);
    if (!threadId) return;
    appendToDraft(composer, threadId, t('В старом чате «{value0}»: ', { value0: thread.title }));
    focusComposer();
  };
  return (
    <div className="imported-chat">
      <p>
        {t('Этот чат перенесён из {value0}, здесь его можно читать.', {
          value0: thread.importedFrom,
        })}
      </p>
      <Button size="sm" onClick={ask}>
        {t('Спросить о нём')}
      </Button>
    </div>
  );
}
