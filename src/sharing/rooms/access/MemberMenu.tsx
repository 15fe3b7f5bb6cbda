/*
 * Builds a menu whose single item revokes a person's or bot's access, and lets the toast that
 * follows bring a person back. Both actions call RoomsApi first and patch the rooms store only
 * once that call succeeds, so a rejected call leaves the local lists as they were.
 */
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomPerson } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { MoreMenu } from '../../../shell/kit/MoreMenu';
import { showToast } from '../../../shell/kit/ToastHost';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

interface MemberMenuProps {
  room: Room;
  id: string;
  name: string;
}

/** A menu that removes a person or a bot from the room. */
export function MemberMenu({ room, id, name }: MemberMenuProps) {
  const { t } = useI18n();
  const { run } = useRoomAction();
  // Filtering out the same id before appending keeps the person from appearing twice if the store
  // already has them again. The restored person goes to the end of the list.
  const restoreMember = (person: RoomPerson, hasBots: boolean) =>
    run(async () => {
      await RoomsApi.addParticipant(room.id, { kind: 'person', id: person.id }, 'room');
      patchRoom(room.id, ({ people }) => ({
        people: [...people.filter(({ id }) => id !== person.id), person],
      }));
      // The bots of a person are removed together with the person, and only the person can add
      // them again.
      if (hasBots) {
        showToast(
          t('{value0} снова здесь. Своих ботов может вернуть только {value0}.', {
            value0: person.name,
          }),
        );
      }
    });
  const removeMember = () =>
    run(async () => {
      await RoomsApi.revokeParticipant(room.id, id);
      // The id may belong to a person or to a bot, so both lists are filtered.
      patchRoom(room.id, ({ people, bots }) => ({
        people: people.filter((person) => person.id !== id),
        bots: bots.filter((bot) => bot.id !== id),
      }));
      // Looked up in the `room` prop, because the patch above has just taken the person out of the
      // store. For a bot nothing is found, so its toast gets no callback.
      const person = room.people.find((one) => one.id === id);
      const hasBots = room.bots.some(({ ownerName }) => ownerName === person?.name);
      showToast(t('r20a.revoked_toast'), person && (() => restoreMember(person, hasBots)));
    });
  return (
    <MoreMenu
      label={`${t('r20a.more')} · ${name}`}
      testId={id}
      items={[
        {
          label: t('r20a.revoke'),
          danger: true,
          testId: 'revoke',
          onClick: () => void removeMember(),
        },
      ]}
    />
  );
}
