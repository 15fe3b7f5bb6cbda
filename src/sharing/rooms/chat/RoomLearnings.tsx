/*
 * Lists the suggestions waiting in a room and sends the user's verdict on each to the engine. A
 * reviewed suggestion is then removed from the rooms store, and the card disappears with the last
 * one. All the buttons share one busy state, so they are disabled together while a verdict is
 * being sent.
 */
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

/** What bots suggest remembering for the project. People approve or reject each suggestion. */
export function RoomLearnings({ room }: { room: Room }) {
  const { t } = useI18n();
  const { isBusy, run } = useRoomAction();
  const review = (id: string, decision: 'approve' | 'reject') =>
    run(async () => {
      // Awaited before the store changes, so a suggestion whose review fails stays in the list.
      await RoomsApi.reviewLearning(room.id, id, decision);
      // Filters the list passed to the callback, so suggestions added during the request aren't
      // lost to an older `room` prop.
      patchRoom(room.id, ({ learnings }) => ({
        learnings: learnings.filter((learning) => learning.id !== id),
      }));
    });
  if (room.learnings.length === 0) return null;
  return (
    <section className="r20a-card" data-r20a-learnings="">
      <strong>{t('r20a.review_learnings')}</strong>
      <p>{t('r20a.review_sub', { n: room.learnings.length })}</p>
      {room.learnings.map(({ id, text }) => (
        <div key={id} className="r20a-card__choice">
          <span>{text}</span>
          <Button size="sm" variant="ghost" disabled={isBusy} onClick={() => review(id, 'reject')}>
            {t('r20a.skip')}
          </Button>
          <Button size="sm" disabled={isBusy} onClick={() => review(id, 'approve')}>
            {t('r20a.keep')}
          </Button>
        </div>
      ))}
    </section>
  );
}
