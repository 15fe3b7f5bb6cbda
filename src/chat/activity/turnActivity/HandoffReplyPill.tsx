/*
 * Draws a handoff as a pill that names the other bot and opens its thread, with the tool output as
 * an expandable preview below. The direction from handoffDirection decides the wording and whether
 * the handoff's state is shown, while findHandoffPartner supplies the bot and the click target.
 * The open state is local and affects just the full output; the attachments are drawn either way.
 */
import { Bot as BotIcon, ChevronRight } from 'lucide-react';
import { Suspense, useId, useState } from 'react';
import { ChatMascot } from '../../../bots/avatar/ChatMascot';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { MessageAttachments } from '../../message/lazyMessageParts';
import type { AgentMessageProps } from './AgentMessage';
import { HandoffState } from './HandoffState';
import { handoffDirection } from './handoffDirection';
import { findHandoffPartner, firstLinePreview } from './handoffLabels';
import { renderInlineEmphasis } from './renderInlineEmphasis';
import '../activity.css';
import './turns.css';

export type HandoffReplyPillProps = AgentMessageProps;

/**
 * Either signal is enough, and a missing `ok` does not count as a failure.
 */
const hasFailed = ({ tool, handoff }: Message) => tool?.ok === false || handoff?.state === 'failed';

function pillLabel(message: Message, botName: string | undefined): string {
  // A direction of null counts as sent here, which matches the fallback for `direction` in the
  // component.
  const isReply = handoffDirection(message) === 'replied';
  // The sender's name is used just for replies, because in a sent handoff the name must be the
  // recipient's. If neither the bot list nor `comm` gives a name, a general word for a colleague
  // stands in.
  const value0 =
    (isReply && message.fromName) || botName || message.comm?.withName || translate('Коллега');
  // The wording of a sent handoff does not change on failure. The failure shows in the CSS class
  // and, if there is a handoff, in its state label.
  if (!isReply) return translate('Отправлено {value0}', { value0 });
  return hasFailed(message)
    ? translate('{value0} — не удалось', { value0 })
    : translate('{value0} ответил', { value0 });
}

/** A handoff to another bot, or the reply to one. */
export function HandoffReplyPill({ message, bots, threadId, onOpenThread }: HandoffReplyPillProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const bodyId = useId();
  const { handoff, threadRef, roomRequest, tool } = message;
  // The bot can be unknown while the place is known, for example when the id is not in `bots`. The
  // pill then shows a generic icon but still opens the thread.
  const { bot, place } = findHandoffPartner(message, bots);
  const direction = handoffDirection(message) ?? 'sent';
  const label = pillLabel(message, bot?.name);
  // Output made of nothing but whitespace becomes empty, which removes both the preview and the
  // body.
  const output = tool?.output?.trim() ?? '';
  // The preview has its Markdown marks stripped and is cut to 160 characters, whereas the opened
  // body renders the full output with bold and code.
  const preview = firstLinePreview(output);
  return (
    <div
      id={`message-${message.id}`}
      className={`team-message handoff-r17f${hasFailed(message) ? ' is-failed' : ''}`}
      data-handoff-r17f={direction}
      data-handoff-r17f-id={handoff?.id ?? roomRequest?.id ?? message.id}
    >
      <div className="handoff-row">
        <button
          type="button"
          className="agent-chip"
          data-handoff-r17f-open
          title={t('Открыть тред: {value0}', { value0: threadRef?.title || label })}
          aria-label={`${label} · ${t('Открыть диалог агента')}`}
          disabled={!place}
          onClick={() => place && onOpenThread(place.botId, place.threadId)}
        >
          {bot ? <ChatMascot bot={bot} size={18} /> : <BotIcon aria-hidden="true" />}
          <span>{label}</span>
          <ChevronRight aria-hidden="true" />
        </button>
        {direction === 'sent' && handoff && handoff.state !== 'done' && (
          <HandoffState handoff={handoff} data-handoff-r17f-state={handoff.state} />
        )}
      </div>
      {preview && (
        <button
          type="button"
          className={isOpen ? 'handoff-preview is-open' : 'handoff-preview'}
          data-handoff-r17f-toggle
          title={isOpen ? t('Свернуть') : t('Показать ответ полностью')}
          aria-expanded={isOpen}
          aria-controls={bodyId}
          onClick={() => setIsOpen(!isOpen)}
        >
          <span>{preview}</span>
          <ChevronRight className="activity-chevron" aria-hidden="true" />
        </button>
      )}
      {isOpen && output && (
        <section id={bodyId} className="activity-fold" aria-label={label}>
          <div className="handoff-body">
            {renderInlineEmphasis(output)}
            {threadRef?.title && <small className="handoff-title">{threadRef.title}</small>}
          </div>
        </section>
      )}
      {message.attachments && (
        <Suspense fallback={null}>
          <MessageAttachments message={message} threadId={threadId} />
        </Suspense>
      )}
    </div>
  );
}
