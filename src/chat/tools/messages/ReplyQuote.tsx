import { useMemo } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { mediaMatches } from '../../../shell/device/probe';
import { closedCardText, isClosedCard, isPermissionCard } from '../../cards/cardRules';
import { authorName } from '../../message/authorName';
import { getDisplayText } from '../../message/displayText';
import { jumpToMessage } from '../outline/jumpToMessage';
import { messagePreviewText } from './messagePreviewText';
import './replies.css';

export interface ReplyQuoteProps {
  message: Message;
  messages: Message[];
  botName: string;
}

/**
 * A permission card is quoted with its title and its outcome, because several cards may have the
 * same text.
 */
function getQuoteText(origin: Message): string {
  const { card } = origin;
  if (!card || !isPermissionCard(card)) return getDisplayText(origin);
  return isClosedCard(card) ? `${card.title} · ${closedCardText(card)}` : card.title;
}

function scrollToOriginal(id: string): void {
  const origin = document.getElementById(`message-${id}`);
  const behavior = mediaMatches('(prefers-reduced-motion: reduce)') ? 'auto' : 'smooth';
  if (origin) origin.scrollIntoView({ block: 'center', behavior });
  // The message is not rendered, so the feed has to load it first.
  else void jumpToMessage(id);
}

/** Quotes the message that this one replies to. A click jumps to it. */
export function ReplyQuote({ message: { replyToId }, messages, botName }: ReplyQuoteProps) {
  const { t } = useI18n();
  const original = messages.find(({ id }) => id === replyToId);
  const text = original && getQuoteText(original);
  const preview = useMemo(() => text && messagePreviewText(text, 120), [text]);
  if (!replyToId) return null;

  const author = authorName(original, { you: t('r20a.you_label'), bot: botName });
  return (
    <button
      type="button"
      className="reply-r12-quote"
      data-reply-r12-quote={replyToId}
      onClick={() => scrollToOriginal(replyToId)}
    >
      <strong>{original ? author : t('Сообщение')}</strong>
      <span>
        {original ? preview || t('Сообщение без текста') : t('Исходное сообщение не загружено')}
      </span>
    </button>
  );
}
