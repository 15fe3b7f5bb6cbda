import { useMemo } from 'react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { mediaMatches } from '../../../shell/device/probe';
import { closedCardText, isClosedCard, isPermissionCard } from '../../cards/cardRules';
import { authorName } from '../../message/authorName';
import { shownText } from '../../message/shownText';
import { jumpToMessage } from '../outline/jumpToMessage';
import { messagePreviewText } from './replies/messagePreviewText';
import './replies/replies.css';

export interface ReplyQuoteProps {
  message: Message;
  messages: Message[];
  botName: string;
}

/** A request is known by its title and by what has come of it: several may bear the same words. */
function originText(origin: Message): string {
  const { card } = origin;
  if (!card || !isPermissionCard(card)) return shownText(origin);
  return isClosedCard(card) ? `${card.title} · ${closedCardText(card)}` : card.title;
}

function showOrigin(id: string): void {
  const origin = document.getElementById(`message-${id}`);
  const behavior = mediaMatches('(prefers-reduced-motion: reduce)') ? 'auto' : 'smooth';
  if (origin) origin.scrollIntoView({ block: 'center', behavior });
  // Far above, it has to be brought into the page first.
  else void jumpToMessage(id);
}

/** The message that this one answers, as the way back to it. */
export function ReplyQuote({ message: { replyToId }, messages, botName }: ReplyQuoteProps) {
  const { t } = useI18n();
  const origin = messages.find(({ id }) => id === replyToId);
  const text = origin && originText(origin);
  const preview = useMemo(() => text && messagePreviewText(text, 120), [text]);
  if (!replyToId) return null;

  const author = authorName(origin, { you: t('r20a.you_label'), bot: botName });
  return (
    <button
      type="button"
      className="reply-r12-quote"
      data-reply-r12-quote={replyToId}
      onClick={() => showOrigin(replyToId)}
    >
      <strong>{origin ? author : t('Сообщение')}</strong>
      <span>
        {origin ? preview || t('Сообщение без текста') : t('Исходное сообщение не загружено')}
      </span>
    </button>
  );
}
