/*
 * Renders one row for each person and then one for each bot, all from the `room` prop.
 * canRemoveMember decides row by row whether a MemberMenu appears; the menu takes its `id` and
 * `name` from the spread person or bot and does the removal itself.
 */
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Row } from '../../../shell/kit/Row';
import { RoomBotFace, RoomFace } from '../RoomFace';
import { canRemoveMember, findMe, roomBotNote } from '../roomRules';
import { MemberMenu } from './MemberMenu';

/** The people and bots of the room, with a menu for those who can remove them. */
export function RoomMembers({ room }: { room: Room }) {
  const { t } = useI18n();
  // Undefined if the user is not among the people. roomBotNote gets this name together with each
  // bot, and an empty note is filtered out before the parts are joined.
  const me = findMe(room.people)?.name;
  return (
    <section data-r20a-members="">
      <h2>{t('r20a.members')}</h2>
      <div className="rows">
        {room.people.map((person) => (
          <Row
            key={person.id}
            data-r20a-member={person.id}
            mark={<RoomFace person={person} size={32} />}
            title={person.isMe ? `${person.name} · ${t('r20a.you')}` : person.name}
            note={t(`r20a.role_${person.role ?? 'member'}`)}
            actions={canRemoveMember(room, person.id) && <MemberMenu room={room} {...person} />}
          />
        ))}
        {room.bots.map((bot) => (
          <Row
            key={bot.id}
            data-r20a-member={bot.id}
            mark={<RoomBotFace name={bot.name} size={32} />}
            title={bot.handle}
            note={[roomBotNote(bot, me), bot.tools.join(', ')].filter(Boolean).join(' · ')}
            actions={canRemoveMember(room, bot.id) && <MemberMenu room={room} {...bot} />}
          />
        ))}
      </div>
    </section>
  );
}
