/*
 * Renders a dialog that lists remembered facts and turns requests to change them into chat drafts.
 * It changes no memory itself: a button builds a message in the current language from the fact's
 * text, and insertDraft closes the panel, notifies the parent and emits a page event that carries
 * the text. Without onDraft, the buttons that write such drafts and the hint about them are not
 * rendered, which leaves a read-only list with the close button and the button for all notes.
 */
import { X } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import type { Language } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { useLayer } from '../../../shell/kit/useLayer';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { MemoryItem } from './memoryItems';
import './MemoryPanel.css';

/**
 * Prepared messages that ask the bot to change its memory. The user can edit them before sending.
 */
export const memoryEditPrompt = (fact: string, language: Language): string =>
  language === 'ru'
    ? `Измени в своей памяти: «${fact}» → `
    : `Please update this in your memory: "${fact}" → `;

/**
 * Unlike the edit message, which ends in an arrow for the user to continue, this is a complete
 * request. It also tells the bot to leave files alone, in line with the note at the top of the
 * panel.
 */
export const memoryForgetPrompt = (fact: string, language: Language): string =>
  language === 'ru'
    ? `Пожалуйста, забудь из своей памяти: «${fact}». Файлы не удаляй — только перестань использовать этот факт.`
    : `Please forget this from your memory: "${fact}". Don't delete files, just stop using this fact.`;

/**
 * Ends in a colon and a space, so that the user can type the new fact right after it. It takes no
 * fact, because the footer button that uses it belongs to no list item.
 */
const memoryRememberPrompt = (language: Language): string =>
  language === 'ru' ? 'Пожалуйста, запомни: ' : 'Please remember: ';

interface MemoryPanelProps {
  /**
   * Shown in the given order. The ids serve as React keys, so they must be distinct within the
   * list: memoryItemsFromNote gives 'n0' to the first note line and 't:' plus the path to a topic.
   */
  items: MemoryItem[];
  /**
   * Runs for the close button, and also as the first step of inserting a draft and of opening all
   * notes.
   */
  onClose: () => void;
  /**
   * Called after a request to the bot was inserted into the composer. Missing if the bot cannot
   * receive messages.
   */
  onDraft?: () => void;
}

/** Lists what the bot remembers. To change a fact, the user sends a prepared message to the bot. */
export function MemoryPanel({ items, onClose, onDraft }: MemoryPanelProps) {
  const { t, language } = useI18n();
  const { callbacks } = useWorkspace();
  // The selector matches the close button, which is the only button inside the header.
  const sheet = useLayer(onClose, (element) => element.querySelector('header button'));
  const insertDraft = (text: string) => {
    // Closes the panel first, because closing moves the focus.
    onClose();
    onDraft?.();
    // The text travels in a page event, so the panel needs no reference to the composer. It goes
    // last, after the panel was told to close and the parent was told about the draft.
    emitPageEvent('tolva:composer-insert-seq70', { text });
  };
  const name = t('Активная память');
  return (
    <div
      ref={sheet}
      className="w3b-sheet-seq69 memory-panel-seq69"
      role="dialog"
      aria-label={name}
      data-memory-panel-seq69
    >
      <header>
        {name}
        <IconButton label={t('Закрыть память')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <p className="w3b-note-seq69">
        {t('Что бот помнит и учитывает в ответах. Правки идут через чат — файлы не удаляются.')}
      </p>
      <ul className="memory-list-seq69">
        {items.map(({ id, text, source }) => (
          <li key={id} data-memory-fact-seq69={id}>
            <p>
              {source === 'topic' && (
                <>
                  <em>{t('Заметка по теме')}</em>
                  {' · '}
                </>
              )}
              {text}
            </p>
            {onDraft && (
              <>
                <Button
                  variant="ghost"
                  size="sm"
                  data-memory-edit-seq69
                  aria-label={`${t('Изменить факт')}: ${text}`}
                  onClick={() => insertDraft(memoryEditPrompt(text, language))}
                >
                  {t('Изменить факт')}
                </Button>
                <Button
                  variant="ghost"
                  size="sm"
                  data-memory-forget-seq69
                  aria-label={`${t('Попросить забыть')}: ${text}`}
                  onClick={() => insertDraft(memoryForgetPrompt(text, language))}
                >
                  {t('Попросить забыть')}
                </Button>
              </>
            )}
          </li>
        ))}
      </ul>
      {onDraft && (
        <p className="w3b-note-seq69 memory-panel__how">
          {t(
            'Бот сам отмечает важное в разговоре. Кнопки здесь пишут просьбу в поле сообщения: отправьте её, и бот изменит память.',
          )}
        </p>
      )}
      <footer>
        {onDraft && (
          <Button size="sm" onClick={() => insertDraft(memoryRememberPrompt(language))}>
            {t('Попросить запомнить')}
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            // The panel is told to close before the full view of the notes opens, in the same
            // order as in insertDraft.
            onClose();
            callbacks.onOpenMemory();
          }}
        >
          {t('Все заметки')}
        </Button>
      </footer>
    </div>
  );
}
