/*
 * Renders a reply button for one message, which makes that message the reply target and then tells
 * the parent.
 */
import { Reply } from 'lucide-react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { replyToMessage } from './replyToMessage';

export interface ReplyButtonProps {
  message: Message;
  threadId: string;
  author: string;
  /**
   * Required here, so the parent decides whether to render the button at all.
   */
  onPicked: () => void;
}

export function ReplyButton({ message, threadId, author, onPicked }: ReplyButtonProps) {
  const { t } = useI18n();
  const label = t('Ответить на это сообщение');
  // The target must be set first, so that onPicked already finds it.
  const pick = () => {
    replyToMessage(message, threadId, author);
    onPicked();
  };
  return (
    <button
      type="button"
      className="msg-r17c__btn has-word"
      data-reply-r12={message.id}
      aria-label={label}
      title={label}
      onMouseDown={preventFocusLoss}
      onClick={pick}
    >
      <Reply aria-hidden="true" />
      <span>{t('Ответить')}</span>
    </button>
  );
}
