/*
 * Presents a bot's pending action with its details and lets an entitled person approve or decline
 * it. The choice goes to the engine first, and only a settled outcome is written to the message in
 * the rooms store. From then on the card shows the decision instead of the buttons; people who
 * can't decide see whom the room is waiting for.
 */
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { findMe, formatRoomUsd } from '../roomRules';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import './RoomApprovalCard.css';

interface RoomApprovalCardProps {
  room: Room;
  message: RoomMessage;
}

/**
 * Shows an action of a bot that a person has to approve. The engine checks who is allowed to
 * approve it.
 */
export function RoomApprovalCard({ room, message }: RoomApprovalCardProps) {
  const { t } = useI18n();
  const { isBusy, run } = useRoomAction();
  const { decision, turnId, decided } = message;
  if (!decision || !turnId) return null;
  const me = findMe(room.people)?.name;
  const owner = decision.ownerName ?? '—';
  // Admins get the buttons for everything except tool actions, and the named owner gets them for
  // both. A tool action of another owner therefore shows an admin only the waiting text.
  const canDecide =
    (room.isAdmin && decision.kind !== 'tool') ||
    (decision.ownerName !== null && decision.ownerName === me);

  const decide = (choice: 'approved' | 'declined') =>
    run(async () => {
      const { outcome } = await RoomsApi.decide(room.id, turnId, decision, choice);
      // Nothing was decided: the message says what has happened since, and comes as an event.
      if (outcome === 'asked_again') return;
      // Anticipates the new state of the turn: approval sets it working, while declining stops it
      // in the user's name, or null if the user isn't found among the people.
      const change: Partial<RoomMessage> =
        choice === 'approved'
          ? { turnState: 'working' }
          : { turnState: 'stopped', stoppedBy: me ?? null };
      // Starts from the messages handed to the callback, not from the `room` prop, which may be
      // outdated after the request. Only the message with this id changes.
      patchRoom(room.id, ({ messages }) => ({
        messages: messages.map((one) =>
          one.id === message.id ? { ...one, ...change, decided: choice } : one,
        ),
      }));
    });
  // Unmet conditions leave false, null or an empty string in the array, and the filter keeps just
  // the name and value pairs. The amount is compared with null so that an amount of 0 still gets
  // its row.
  const rows = [
    decision.amountUsd !== null && [t('r20a.ok_amount'), formatRoomUsd(decision.amountUsd)],
    decision.recipient && [t('r20a.ok_to'), decision.recipient],
    decision.sources.length > 0 && [t('r20a.ok_sources'), decision.sources.join(' · ')],
  ].filter((row) => Array.isArray(row));
  return (
    <section className="r20a-ok" data-r20a-approval={decision.approvalId}>
      <strong>{t('r20a.ok_title', { name: owner })}</strong>
      {rows.length > 0 && (
        <dl>
          {rows.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {decided ? (
        <p role="status">{t(`r20a.${decided}`)}</p>
      ) : canDecide ? (
        <div className="r20a-ok__choice">
          <Button size="sm" disabled={isBusy} onClick={() => decide('declined')}>
            {t('r20a.decline')}
          </Button>
          <Button size="sm" variant="primary" disabled={isBusy} onClick={() => decide('approved')}>
            {t('r20a.approve')}
          </Button>
        </div>
      ) : (
        <p>{t('r20a.waiting_owner', { name: owner })}</p>
      )}
    </section>
  );
}
