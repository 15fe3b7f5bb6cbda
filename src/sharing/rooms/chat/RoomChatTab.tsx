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
import { meIn, roomBudgetState } from '../roomRules';
import { openRoomsView, patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { CatchUp } from './CatchUp';
import { loadEarlier } from './loadEarlier';
import { retryTurn, toggleMemory } from './messageActions';
import { RoomComposer } from './RoomComposer';
import { RoomLearnings } from './RoomLearnings';
import { RoomMessageItem } from './RoomMessageItem';
import { RoomNews } from './RoomNews';
import { useSought } from './useSought';
import './RoomChatTab.css';

/** Mounting all of a long conversation takes seconds. */
const PAGE = 60;

/** Keeps the end in view for whoever reads there; others are not torn away from their place. */
function usePlace({ messages, people }: Room, shown: number) {
  const list = useRef<HTMLDivElement>(null);
  const follower = useRef<BottomFollower>(null);
  const heightBefore = useRef(0);
  const last = messages.at(-1);
  const ownId =
    last?.authorKind === 'person' && last.authorId === meIn(people)?.id ? last.id : null;

  useEffect(() => {
    if (list.current) follower.current = stickToBottom(list.current);
    return () => follower.current?.stop();
  }, []);
  useEffect(() => {
    if (ownId) follower.current?.scrollToBottom();
  }, [ownId]);

  // Earlier messages push the others down.
  // biome-ignore lint/correctness/useExhaustiveDependencies: their number has grown
  useLayoutEffect(() => {
    const element = list.current;
    if (element && heightBefore.current > 0) {
      element.scrollTop += element.scrollHeight - heightBefore.current;
    }
    heightBefore.current = 0;
  }, [shown]);
  const keepPlace = () => {
    heightBefore.current = list.current?.scrollHeight ?? 0;
  };
  return { list, keepPlace };
}

/** Tells the engine how far the viewer has read, as soon as the list stands at its end. What was missed
 * stays until it is caught up on. */
function useReadMark(room: Room, list: RefObject<HTMLElement | null>): void {
  const { id, messages, unreadCount, missedCount } = room;
  const lastSeq = messages.at(-1)?.seqNo;
  useEffect(() => {
    const feed = list.current;
    if (!feed || lastSeq === undefined || unreadCount === 0 || missedCount > 0) return;
    const mark = () => {
      if (!isNearBottom(feed)) return;
      feed.removeEventListener('scroll', mark);
      RoomsApi.read(id, lastSeq).catch(() => {});
      patchRoom(id, () => ({ unreadCount: 0 }));
    };
    feed.addEventListener('scroll', mark, { passive: true });
    mark();
    return () => feed.removeEventListener('scroll', mark);
  }, [id, lastSeq, unreadCount, missedCount, list]);
}

interface RoomChatTabProps {
  room: Room;
  /** Leads to the limit of the room. */
  onLimit: () => void;
}

/** The conversation of a room. */
export function RoomChatTab({ room, onLimit }: RoomChatTabProps) {
  const { t } = useI18n();
  const { id, messages } = room;
  const [first] = messages;
  const [shown, setShown] = useState(PAGE);
  /** Nothing stands before this message. */
  const [firstId, setFirstId] = useState<string | null>(null);
  const [usesOwnModel, setUsesOwnModel] = useState(false);
  const { list, keepPlace } = usePlace(room, shown);
  const { isBusy, run } = useRoomAction();
  useReadMark(room, list);
  useSought(room, shown, setShown);

  const save = useCallback((message: RoomMessage) => void toggleMemory(id, message), [id]);
  const retry = useCallback((message: RoomMessage) => void retryTurn(id, message), [id]);
  const showEarlier = () =>
    run(async () => {
      const count = Math.min(shown, messages.length);
      // What arrives must not show before the place is kept.
      setShown(count);
      const isLast = messages.length <= shown + PAGE && !(await loadEarlier(room));
      if (isLast) setFirstId(first?.id ?? null);
      keepPlace();
      setShown(count + 2 * PAGE);
    });
  const isSpent = roomBudgetState(room.budget) === 'exhausted' && !usesOwnModel;
  const goOnAlone = () => {
    setUsesOwnModel(true);
    openRoomsView('add', id);
  };
  return (
    <div className="r20a-chat">
      <div className="r20a-chat__news">
        <CatchUp room={room} />
        <RoomLearnings room={room} />
      </div>
      <RoomNews room={room} />
      <div ref={list} className="r20a-chat__list" role="log" aria-live="off">
        <div>
          {/* The list of rooms brings no messages: they come with what is new of them. */}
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
      <div className="r20a-chat__foot">
        {isSpent && <BudgetPausedCard room={room} onOwnModel={goOnAlone} onLimit={onLimit} />}
        <RoomComposer room={room} blocked={isSpent} />
      </div>
    </div>
  );
}
