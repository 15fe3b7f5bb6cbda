/*
 * Draws one message of a turn as either a work summary or a handoff row, and nothing for a message
 * that is neither. AgentMessage makes that choice and wraps the chosen line together with the
 * message's attachments. The handoff row looks up the partner bot and its thread, opens that
 * thread through onOpenThread when clicked, and puts the partner's result below, folded if there
 * is more than the preview shows.
 */
import { Bot as BotIcon, ChevronRight, Timer } from 'lucide-react';
import { Suspense } from 'react';
import { ChatMascot } from '../../../bots/avatar/ChatMascot';
import type { Bot, Message, TurnDigest } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../../shell/engineState/types';
import { MessageAttachments } from '../../message/lazyMessageParts';
import { stepsLabel } from '../stepLabels';
import { formatDuration } from './durations';
import { HandoffState } from './HandoffState';
import { findHandoffPartner, roomResultPreview } from './handoffLabels';
import '../activity.css';
import './turns.css';

export interface AgentMessageProps {
  message: Message;
  bots: Bot[];
  threadId: string;
  onOpenThread: EngineState['selectThread'];
}

/**
 * An explicit toolCalls wins, even when it is 0. Otherwise the counts per tool are added up, so
 * counts of 2 and 3 give 5.
 */
const countTools = ({ toolCalls, tools }: TurnDigest) =>
  toolCalls ?? tools.reduce((sum, { count }) => sum + count, 0);

function DigestLine({ message }: { message: Message }) {
  const { t, language } = useI18n();
  const { digest, text } = message;
  // A message can be of kind 'digest' without carrying a digest object, hence the fallbacks to 0
  // here and for the count.
  const duration = formatDuration(digest?.durationMs ?? 0, language === 'ru');
  const count = digest ? countTools(digest) : 0;
  return (
    <p
      className="agent-digest-v8"
      data-agent-digest
      title={text || t('Сводка работы · {value0}', { value0: duration })}
    >
      <Timer aria-hidden="true" />
      {digest?.durationMs ? t('Работал {value0}', { value0: duration }) : t('Результат коллеги')}
      {count > 0 && <span>· {stepsLabel(count, language)}</span>}
    </p>
  );
}

function RoomResult({ message }: { message: Message }) {
  const { t } = useI18n();
  // Null unless the room request is in its result phase and the output still has text after
  // trimming.
  const result = roomResultPreview(message);
  if (!result) return null;
  // Without `more` the preview already holds the whole result, so there is nothing to unfold.
  if (!result.more) return <p className="agent-handoff-v8__result">{result.preview}</p>;
  return (
    <details className="agent-handoff-v8__result">
      <summary aria-label={t('Показать результат целиком')}>
        {result.preview}
        <ChevronRight className="activity-chevron" aria-hidden="true" />
      </summary>
      <div>{result.more}</div>
    </details>
  );
}

function HandoffLine({
  message,
  bots,
  onOpenThread,
}: Omit<AgentMessageProps, 'threadId' | 'workspaceStore'>) {
  const { t } = useI18n();
  const { handoff, threadRef, comm, roomRequest, tool } = message;
  // `place` is missing if no bot id or no thread id can be found. The button is then disabled, and
  // its click handler checks `place` again before it opens anything.
  const { bot, place } = findHandoffPartner(message, bots);
  // The fallbacks use || and not ??, so that an empty label or title also moves on to the next
  // source.
  const label =
    tool?.label || tool?.name || threadRef?.title || comm?.withName || t('Делегирование');
  // `ok` must be exactly false: a tool message that has no `ok` value does not count as failed.
  const hasFailed = handoff?.state === 'failed' || tool?.ok === false;
  return (
    <div
      className={hasFailed ? 'agent-handoff-v8 is-failed' : 'agent-handoff-v8'}
      data-agent-handoff={handoff?.id ?? roomRequest?.id ?? message.id}
    >
      <div className="handoff-row">
        <button
          type="button"
          className="agent-chip"
          title={t('Открыть тред: {value0}', { value0: label })}
          disabled={!place}
          onClick={() => place && onOpenThread(place.botId, place.threadId)}
        >
          {bot ? <ChatMascot bot={bot} size={18} /> : <BotIcon aria-hidden="true" />}
          <span>{label}</span>
          <ChevronRight aria-hidden="true" />
        </button>
        {handoff && <HandoffState handoff={handoff} data-handoff-status={handoff.state} />}
      </div>
      {threadRef?.title && threadRef.title !== label && (
        <small className="handoff-title">{threadRef.title}</small>
      )}
      <RoomResult message={message} />
    </div>
  );
}

/** Shows the summary of a turn, or a handoff to another bot. */
export function AgentMessage({ threadId, ...props }: AgentMessageProps) {
  const { message } = props;
  // A digest takes precedence, so a message with both a digest and a handoff becomes a digest
  // line.
  const isDigest = message.kind === 'digest' || message.digest !== undefined;
  // This comes before the attachments, so a message that has attachments but none of these fields
  // is not drawn either.
  if (!isDigest && !message.handoff && !message.threadRef && !message.comm) return null;
  return (
    <div
      id={`message-${message.id}`}
      className={isDigest ? 'team-message agent-message-v8' : 'team-message'}
    >
      {isDigest ? <DigestLine message={message} /> : <HandoffLine {...props} />}
      {message.attachments && (
        <Suspense fallback={null}>
          <MessageAttachments message={message} threadId={threadId} />
        </Suspense>
      )}
    </div>
  );
}
