import { appendToDraft, focusComposer } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import './ImportedChat.css';

/** Stands in the place of the text field: a chat with another assistant cannot go on here, but its
 * bot can look things up in it. */
export function ImportedChat() {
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
