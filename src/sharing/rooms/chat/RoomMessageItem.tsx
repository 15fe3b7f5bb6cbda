/*
 * Renders one message of a room chat with its author, text, files, approval card and the state of
 * the bot's answer. Saving and retrying go back to the parent through callbacks, while opening an
 * answer stays here and reveals this article. The component is memoised with rendersSame, so a
 * change of the room reaches it only if that comparison notices it. The helpers payerLine and
 * isWaitingForResume serve both the comparison and the rendering, which keeps the two in step.
 */
import { Brain } from 'lucide-react';
import { memo, useRef } from 'react';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { RowTime } from '../../../shell/kit/Row';
import { reveal } from '../../../shell/kit/reveal';
import { useJustChanged } from '../../../shell/kit/useJustChanged';
import { Screen } from '../../../shell/screens/Screen';
import { RoomBotFace, RoomFace } from '../RoomFace';
import { findMe, roomBotPayerText, roomTimeLabel } from '../roomRules';
import { RoomApprovalCard } from './RoomApprovalCard';
import { RoomFiles } from './RoomFiles';
import { RoomTurnChip } from './RoomTurnChip';

interface RoomMessageItemProps {
  room: Room;
  message: RoomMessage;
  /**
   * rendersSame leaves both callbacks out, so an item may go on calling the ones from an earlier
   * render. They should work from the message they are given, not from values captured while
   * rendering.
   */
  onSave: (message: RoomMessage) => void;
  onRetry: (message: RoomMessage) => void;
}

/**
 * Without a payerLabel there is no line at all. With one, a bot that is still in the room gets a
 * text built from its record and the current user's name. A person's message, or a bot whose
 * handle is not in the list, falls back to the label stored in the message.
 */
function payerLine({ bots, people }: Room, message: RoomMessage): string | null {
  if (!message.payerLabel) return null;
  const bot =
    message.authorKind === 'bot' && bots.find(({ handle }) => handle === message.authorName);
  return bot ? roomBotPayerText(bot, findMe(people)?.name) : message.payerLabel;
}

/** A bot in a paused room answers after the pause has ended. */
const isWaitingForResume = ({ budget }: Room, { turnState }: RoomMessage): boolean =>
  budget.paused && turnState === 'queued';

/**
 * Compares only the parts of the room that a message displays. When a new message changes the
 * room, the other messages then do not render again.
 */
const rendersSame = (one: RoomMessageItemProps, other: RoomMessageItemProps): boolean =>
  one.message === other.message &&
  one.room.isAdmin === other.room.isAdmin &&
  isWaitingForResume(one.room, one.message) === isWaitingForResume(other.room, other.message) &&
  payerLine(one.room, one.message) === payerLine(other.room, other.message);

export const RoomMessageItem = memo(function RoomMessageItem({
  room,
  message,
  onSave,
  onRetry,
}: RoomMessageItemProps) {
  const { t } = useI18n();
  const { authorKind, authorName, savedToMemory } = message;
  const isMine = authorKind === 'person' && message.authorId === findMe(room.people)?.id;
  const payer = payerLine(room, message);
  // The card outlives the wait: a message in the state done still shows it once it has been
  // decided. The test is against undefined, so a value of false or null counts as decided too.
  const hasApproval =
    message.decision && (message.turnState === 'awaiting_owner' || message.decided !== undefined);
  // The approval card can appear while the user is clicking. That click must not press a button
  // of the card.
  const isNewApproval = useJustChanged(Boolean(hasApproval));
  const item = useRef<HTMLElement>(null);
  // Names the state once saved and the action before that. The button uses it as visible text, as
  // accessible name and as the start of its title.
  const memoryLabel = t(savedToMemory ? 'r20a.in_memory' : 'r20a.save_memory');
  return (
    <article
      ref={item}
      className={`r20a-msg r20a-msg--${authorKind}${isMine ? ' is-mine' : ''}`}
      data-r20a-msg={message.id}
      data-r20a-seq={message.seqNo}
    >
      {authorKind === 'bot' ? (
        <RoomBotFace name={authorName} size={32} />
      ) : (
        <RoomFace person={{ name: authorName, role: authorKind }} size={32} />
      )}
      <div className="r20a-msg__body">
        <header>
          <strong>{authorName}</strong>
          {payer && <small>{payer}</small>}
          <RowTime at={message.at} format={roomTimeLabel} />
        </header>
        {message.text && <p>{message.text}</p>}
        {message.files.length > 0 && <RoomFiles roomId={room.id} message={message} />}
        {hasApproval && (
          <div data-new={isNewApproval}>
            <RoomApprovalCard room={room} message={message} />
          </div>
        )}
        <footer>
          <RoomTurnChip
            message={message}
            onRetry={() => onRetry(message)}
            onOpen={() => reveal(item.current)}
          />
          {isWaitingForResume(room, message) && (
            <small>{t('Боты здесь на паузе и ответят, когда её снимут.')}</small>
          )}
          {authorKind !== 'system' && message.text && message.turnState !== 'working' && (
            <>
              <button
                type="button"
                className="r20a-msg__memory"
                aria-pressed={savedToMemory}
                aria-label={memoryLabel}
                title={`${memoryLabel} · ${t('это видят все в комнате')}`}
                data-r20a-memory=""
                onClick={() => onSave(message)}
              >
                <Brain aria-hidden="true" />
                <span>{memoryLabel}</span>
              </button>
              <Screen name="BookmarkRoomMessage" as="background" props={{ room, message }} />
            </>
          )}
        </footer>
      </div>
    </article>
  );
}, rendersSame);
