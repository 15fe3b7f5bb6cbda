/*
 * Finds the question behind an answer and offers a button that passes it on for another bot to
 * answer. The button opens nothing itself: it emits a page event with the question, the bot and
 * the message, and the stage around the chats reacts to it.
 */
import { Scale } from 'lucide-react';
import { SECOND_OPINION_EVENT } from '../../content/canvas/openCanvas';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import './SecondOpinionButton.css';

const isQuestion = ({ role, text }: Message) => role === 'user' && text.trim() !== '';

/**
 * Returns the user's question that led to an answer, as it was sent, with the tags of its files.
 */
export function questionOfMessage(messages: Message[], messageId: string): string | undefined {
  // A parent that is a question wins over the order of the list. Otherwise the last question
  // before the message is taken. For an unknown id the index is -1: the parent is undefined and
  // `Math.max` makes the slice empty, where a plain -1 would search all messages but the last.
  const at = messages.findIndex(({ id }) => id === messageId);
  const parentId = messages[at]?.parentId;
  const question =
    messages.find((message) => message.id === parentId && isQuestion(message)) ??
    messages.slice(0, Math.max(0, at)).findLast(isQuestion);
  return question && (question.rawText ?? question.text);
}

export interface SecondOpinionButtonProps {
  question: string | undefined;
  botId: string;
  messageId: string;
}

/** Sends the question of an answer to another bot. */
export function SecondOpinionButton({ question, botId, messageId }: SecondOpinionButtonProps) {
  const { t } = useI18n();
  // An undefined or empty question leaves nothing to ask, so no button appears.
  if (!question) return null;
  const open = () => emitPageEvent(SECOND_OPINION_EVENT, { question, botId, messageId });
  return (
    <button
      type="button"
      className="msg-r17c__btn has-word second-opinion-seq70"
      data-second-opinion-seq70={messageId}
      title={t('Спросить другого бота')}
      aria-label={t('Второе мнение')}
      onClick={open}
    >
      <Scale aria-hidden="true" />
      <span>{t('⚖️ Второе мнение')}</span>
    </button>
  );
}
