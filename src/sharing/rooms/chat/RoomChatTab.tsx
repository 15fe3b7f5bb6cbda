import {
  Fragment,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { type BottomFollower, isNearBottom, stickToBottom } from '../../../shell/kit/stickToBottom';
import { BudgetPausedCard } from '../budget/BudgetPausedCard';
import { findMe, roomBudgetState } from '../roomRules';
import { openRoomsView, patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { CatchUp } from './CatchUp';
import { loadEarlierMessages } from './loadEarlierMessages';
import { retryTurn, toggleMemory } from './messageActions';
import { RoomAnnouncer } from './RoomAnnouncer';
import { RoomComposer } from './RoomComposer';
import { RoomLearnings } from './RoomLearnings';
import { RoomMessageItem } from './RoomMessageItem';
import { useScrollToMessage } from './useScrollToMessage';
import './RoomChatTab.css';

/**
 * The number of messages that are shown at first. Rendering all messages of a long conversation
 * would take seconds.
 */
const PAGE_SIZE = 60;

/**
 * Follows new messages while the list is scrolled to the end. Otherwise the scroll position
 * stays.
 */
function useScrollPosition({ messages, people }: Room, shownCount: number) {
  const list = useRef<HTMLDivElement>(null);
  const follower = useRef<BottomFollower>(null);
  const heightBefore = useRef(0);
  const last = messages.at(-1);
  const ownId =
    last?.authorKind === 'person' && last.authorId === findMe(people)?.id ? last.id : null;

  useEffect(() => {
    if (list.current) follower.current = stickToBottom(list.current);
    return () => follower.current?.stop();
  }, []);
  useEffect(() => {
    if (ownId) follower.current?.scrollToBottom();
  }, [ownId]);

  // Keeps the scroll position when earlier messages are added above.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when more messages are shown
  useLayoutEffect(() => {
    const element = list.current;
    if (element && heightBefore.current > 0) {
      element.scrollTop += element.scrollHeight - heightBefore.current;
    }
    heightBefore.current = 0;
  }, [shownCount]);
  const savePosition = () => {
    heightBefore.current = list.current?.scrollHeight ?? 0;
  };
  return { list, savePosition };
}

/**
 * Reports the last message as read once the list is scrolled to the end. Missed messages stay
 * unread until the user has opened their summary.
 */
function useReadReceipt(room: Room, list: RefObject<HTMLElement | null>): void {
  const { id, messages, unreadCount, missedCount } = room;
  const lastSeq = messages.at(-1)?.seqNo;
  useEffect(() => {
    const feed = list.current;
    if (!feed || lastSeq === undefined || unreadCount === 0 || missedCount > 0) return;
    const markAsRead = () => {
      if (!isNearBottom(feed)) return;
      feed.removeEventListener('scroll', markAsRead);
      RoomsApi.read(id, lastSeq).catch(() => {});
      patchRoom(id, () => ({ unreadCount: 0 }));
    };
    feed.addEventListener('scroll', markAsRead, { passive: true });
    markAsRead();
    return () => feed.removeEventListener('scroll', markAsRead);
  }, [id, lastSeq, unreadCount, missedCount, list]);
}

interface RoomChatTabProps {
  room: Room;
  /** Opens the budget settings of the room. */
  onLimit: () => void;
}

export function RoomChatTab({ room, onLimit }: RoomChatTabProps) {
  const { t } = useI18n();
  const { id, messages } = room;
  const [first] = messages;
  const [shown, setShown] = useState(PAGE_SIZE);
  /** The id of the oldest message of the room. Null until that message has loaded. */
  const [firstId, setFirstId] = useState<string | null>(null);
  const [usesOwnModel, setUsesOwnModel] = useState(false);
  const { list, savePosition } = useScrollPosition(room, shown);
  const { isBusy, run } = useRoomAction();
  useReadReceipt(room, list);
  useScrollToMessage(room, shown, setShown);

  const save = useCallback((message: RoomMessage) => void toggleMemory(id, message), [id]);
  const retry = useCallback((message: RoomMessage) => void retryTurn(id, message), [id]);
  const showEarlier = () =>
    run(async () => {
      const count = Math.min(shown, messages.length);
      // Shows no more than the current number of messages. Messages that arrive during the
      // request would otherwise change the height of the list before it is measured.
      setShown(count);
      const isLast = messages.length <= shown + PAGE_SIZE && !(await loadEarlierMessages(room));
      if (isLast) setFirstId(first?.id ?? null);
      savePosition();
      setShown(count + 2 * PAGE_SIZE);
    });
  const isSpent = roomBudgetState(room.budget) === 'exhausted' && !usesOwnModel;
  const continueWithOwnModel = () => {
    setUsesOwnModel(true);
    openRoomsView('add', id);
  };
  return (
    <div className="r20a-chat">
      <div className="r20a-chat__news">
        <CatchUp room={room} />
        <RoomLearnings room={room} />
      </div>
      <RoomAnnouncer room={room} />
      <div ref={list} className="r20a-chat__list" role="log" aria-live="off">
        <div>
          {/* `firstNewId` is undefined until the room itself has loaded. The list of rooms contains no messages. */}
          {messages.length === 0 && room.firstNewId !== undefined && (
            <div className="r20a-chat__empty">
              <p>{t('r20a.empty_room')}</p>
              {room.bots.length === 0 && (
                <Button size="sm" onClick={() => openRoomsView('add', id)}>
                  {t('Добавить бота')}
                </Button>
              )}
            </div>
          )}
          {(messages.length > shown || (first && first.id !== firstId && first.seqNo > 1)) && (
            <Button size="sm" variant="ghost" disabled={isBusy} onClick={showEarlier}>
              {t('Показать ранние сообщения')}
            </Button>
          )}
          {messages.slice(-shown).map((message) => (
            <Fragment key={message.id}>
              {message.id === room.firstNewId && (
                <p className="r20a-chat__new">{t('r20a.unread_dot')}</p>
              )}
              <RoomMessageItem room={room} message={message} onSave={save} onRetry={retry} />
            </Fragment>
          ))}
        </div>
      </div>
      <div className="r20a-chat__foot" data-pinned="">
        {isSpent && (
          <BudgetPausedCard room={room} onOwnModel={continueWithOwnModel} onLimit={onLimit} />
        )}
        <RoomComposer room={room} blocked={isSpent} />
      </div>
    </div>
  );
}
