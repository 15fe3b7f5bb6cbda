import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomPerson } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { MoreMenu } from '../../../shell/kit/MoreMenu';
import { Row } from '../../../shell/kit/Row';
import { showToast } from '../../../shell/kit/ToastHost';
import { RoomBotFace, RoomFace } from '../RoomFace';
import { meIn, roomBotPayerText } from '../roomRules';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

/** People and bots of the room; its admins can put them out. */
export function RoomMembers({ room }: { room: Room }) {
  const { t } = useI18n();
  const { run } = useRoomAction();
  const me = meIn(room.people)?.name;
  const letBackIn = (person: RoomPerson, hasBots: boolean) =>
    run(async () => {
      await RoomsApi.addParticipant(room.id, { kind: 'person', id: person.id }, 'room');
      patchRoom(room.id, ({ people }) => ({
        people: [...people.filter(({ id }) => id !== person.id), person],
      }));
      // Their bots have left with them, and only they can bring them again.
      if (hasBots) {
        showToast(
          t('{value0} снова здесь. Своих ботов может вернуть только {value0}.', {
            value0: person.name,
          }),
        );
      }
    });
  const revoke = (id: string) =>
    run(async () => {
      await RoomsApi.revokeParticipant(room.id, id);
      patchRoom(room.id, ({ people, bots }) => ({
        people: people.filter((person) => person.id !== id),
        bots: bots.filter((bot) => bot.id !== id),
      }));
      const person = room.people.find((one) => one.id === id);
      const hasBots = room.bots.some(({ ownerName }) => ownerName === person?.name);
      showToast(t('r20a.revoked_toast'), person && (() => letBackIn(person, hasBots)));
    });
  const menu = (id: string, name: string) => (
    <MoreMenu
      label={`${t('r20a.more')} · ${name}`}
      testId={id}
      items={[
        {
          label: t('r20a.revoke'),
          danger: true,
          testId: 'revoke',
          onClick: () => void revoke(id),
        },
      ]}
    />
  );
  return (
    <section>
      <h2>{t('r20a.members')}</h2>
      <div className="rows">
        {room.people.map((person) => (
          <Row
            key={person.id}
            data-r20a-member={person.id}
            mark={<RoomFace person={person} size={32} />}
            title={person.isMe ? `${person.name} · ${t('r20a.you')}` : person.name}
            note={t(`r20a.role_${person.role ?? 'member'}`)}
            actions={
              room.isAdmin &&
              !person.isMe &&
              person.role !== 'owner' &&
              menu(person.id, person.name)
            }
          />
        ))}
        {room.bots.map((bot) => (
          <Row
            key={bot.id}
            data-r20a-member={bot.id}
            mark={<RoomBotFace name={bot.name} size={32} />}
            title={bot.handle}
            note={[roomBotPayerText(bot, me), bot.tools.join(', ')].filter(Boolean).join(' · ')}
            actions={(room.isAdmin || bot.ownerName === me) && menu(bot.id, bot.name)}
          />
        ))}
      </div>
    </section>
  );
}
