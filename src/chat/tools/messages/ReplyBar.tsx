/*
 * Shows a bar with the author and text of the message being replied to, as long as the reply
 * target belongs to this thread. The target is shared state outside the component, so the bar only
 * reads and clears it.
 */
import { Reply, X } from 'lucide-react';
import { focusComposer } from '../../../composer';
import { setReplyTo } from '../../../engine/replyTarget';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { useReplyTo } from './replyToMessage';
import './replies.css';

export interface ReplyBarProps {
  threadId: string;
}

/** Shows the message that the user is replying to. */
export function ReplyBar({ threadId }: ReplyBarProps) {
  const { t } = useI18n();
  const target = useReplyTo();
  // Without a target the left side is undefined, which never equals a thread id, so this covers
  // both cases.
  if (target?.threadId !== threadId) return null;
  // The clicked button disappears with the bar, so the focus moves to the composer.
  const clear = () => {
    setReplyTo(null);
    focusComposer();
  };
  return (
    <div className="reply-r12-bar" role="status" data-reply-r12-bar={target.messageId}>
      <Reply aria-hidden="true" />
      <p>
        <strong>{t('Ответ для {value0}', { value0: target.author })}</strong>
        <span>{target.text || t('Сообщение без текста')}</span>
      </p>
      <IconButton label={t('Убрать цитату')} onMouseDown={preventFocusLoss} onClick={clear}>
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
}
