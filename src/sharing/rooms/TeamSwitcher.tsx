/*
 * Draws the switch between the user's own bots and the team, and under it the online people,
 * groups and shared bots of the team. All of it is derived from the rooms in roomsStore on each
 * render. Choosing a group or a bot opens a room through the same store. The tabs appear only when
 * there are shared rooms; without them, only the row for a new group is left.
 */
import { Plus } from 'lucide-react';
import type { RoomBot } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import type { RoomsScope } from '../../shell/device/roomsScope';
import { CountBadge } from '../../shell/kit/CountBadge';
import { Row } from '../../shell/kit/Row';
import { handleTabListKey } from '../../shell/kit/tabListKeys';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { focusRoomComposer } from './chat/focusRoomComposer';
import { roomTexts } from './chat/roomDrafts';
import { RoomBotFace, RoomFace } from './RoomFace';
import { roomKindIcon } from './roomKinds';
import { findMe, roomBotPayerText } from './roomRules';
import {
  hasSharedRooms,
  hasUnreadRooms,
  openNewGroup,
  openRoom,
  roomsStore,
  setRoomsScope,
  useRooms,
} from './roomsStore';
import './TeamSwitcher.css';

/**
 * Applies to people and to bots separately. The list of groups is not cut.
 */
const MAX_SHOWN = 8;

interface TeamSwitcherProps {
  variant: 'sidebar' | 'home';
  /** Called before a room opens, for example to close a menu. */
  onBeforeOpen?: () => void;
}

/**
 * Keeps the first item for each id and the order of the list: ids a, b, a become a, b.
 */
const uniqueById = <T extends { id: string }>(items: T[]): T[] =>
  items.filter(({ id }, index) => items.findIndex((item) => item.id === id) === index);

function TeamPanel({ onBeforeOpen }: Pick<TeamSwitcherProps, 'onBeforeOpen'>) {
  const { t } = useI18n();
  const rooms = useRooms((state) => state.rooms);
  const openRoomId = useRooms((state) => state.openRoomId);
  // Private rooms are left out here, so their people and bots do not show up below either.
  const groups = rooms.filter(({ kind }) => kind !== 'private');
  // A person can be in several groups but must appear once, also because the id is the React key.
  const people = uniqueById(groups.flatMap((room) => room.people));
  // Filters before cutting, so that people who are offline, and the user, do not take up any of
  // the places.
  const onlinePeople = people.filter(({ online, isMe }) => online && !isMe).slice(0, MAX_SHOWN);
  const bots = uniqueById(groups.flatMap((room) => room.bots)).slice(0, MAX_SHOWN);
  // Searches all people, because the user has been removed from onlinePeople.
  const myName = findMe(people)?.name;
  const open = (roomId: string) => {
    onBeforeOpen?.();
    openRoom(roomId);
  };
  /**
   * Opens a room that has the bot, with a mention of the bot as the draft. An existing draft is
   * not replaced.
   */
  const ask = ({ id, handle }: RoomBot) => {
    const botRooms = groups.filter((room) => room.bots.some((bot) => bot.id === id));
    // Prefers the room that is already open. If the bot is in rooms A and B, an open B stays open,
    // while from room C the user gets to A.
    const targetRoom = botRooms.find((room) => room.id === openRoomId) ?? botRooms[0];
    if (!targetRoom) return;
    // A draft of only spaces counts as empty. The mention is written before the room opens, so the
    // message field can start with it.
    if (!roomTexts.get(targetRoom.id).trim()) roomTexts.set(targetRoom.id, `${handle} `);
    open(targetRoom.id);
    // Comes last, because the field to focus belongs to the room that was just opened.
    focusRoomComposer();
  };
  return (
    <div className="r20a-team__body">
      {onlinePeople.length > 0 && (
        <section aria-label={t('r20a.who_here')}>
          <h3>{t('r20a.who_here')}</h3>
          <div className="r20a-team__faces">
            {onlinePeople.map((person) => (
              <RoomFace key={person.id} person={person} size={30} />
            ))}
          </div>
        </section>
      )}
      <section aria-label={t('r20a.groups')}>
        <h3>{t('r20a.groups')}</h3>
        {groups.map(({ id, title, kind, unreadCount }) => {
          const Icon = roomKindIcon(kind);
          return (
            <Row
              key={id}
              isCompact
              data-r20a-group={id}
              mark={<Icon aria-hidden="true" />}
              title={title}
              isSelected={id === openRoomId}
              press={{ onClick: () => open(id) }}
              end={
                unreadCount > 0 && (
                  <CountBadge value={unreadCount} role="img" aria-label={t('r20a.unread_dot')} />
                )
              }
            />
          );
        })}
      </section>
      {bots.length > 0 && (
        <section aria-label={t('r20a.shared_bots')}>
          <h3>{t('r20a.shared_bots')}</h3>
          {bots.map((bot) => (
            <Row
              key={bot.id}
              isCompact
              mark={<RoomBotFace name={bot.name} size={24} />}
              title={bot.handle}
              note={roomBotPayerText(bot, myName)}
              press={{
                title: t('Спросить {value0}', { value0: bot.handle }),
                onClick: () => ask(bot),
              }}
            />
          ))}
        </section>
      )}
    </div>
  );
}

/** Switches between the user's own bots and the groups of the team. */
export function TeamSwitcher(props: TeamSwitcherProps) {
  // The check has its own component, so the hooks of the content run only while rooms are
  // available.
  const isAvailable = useRooms((state) => state.available);
  return isAvailable ? <TeamSwitcherContent {...props} /> : null;
}

function TeamSwitcherContent({ variant, onBeforeOpen }: TeamSwitcherProps) {
  const { t } = useI18n();
  const scope = useRooms((state) => state.scope);
  // The dot points to the team tab, so it is not needed once that tab is chosen.
  const hasNews = useRooms(hasUnreadRooms) && scope !== 'team';
  const hasShared = useRooms(hasSharedRooms);
  const isNew = useJustChanged(hasShared);

  // Lets the caller close its menu first, then passes on whether the request came from the home
  // variant.
  const create = () => {
    onBeforeOpen?.();
    openNewGroup(variant === 'home');
  };
  // Only the chosen tab can be reached with the Tab key; handleTabListKey on the list handles the
  // other keys. A click on the tab that is already chosen does not set the scope again.
  const tab = (name: RoomsScope, label: string) => (
    <button
      type="button"
      role="tab"
      aria-selected={scope === name}
      tabIndex={scope === name ? 0 : -1}
      data-r20a-scope-tab={name}
      onClick={() => roomsStore.get().scope !== name && setRoomsScope(name)}
    >
      {label}
      {name === 'team' && hasNews && (
        <i className="r20a-team__dot" role="img" aria-label={t('r20a.unread_dot')} />
      )}
    </button>
  );
  return (
    <div className={`r20a-team r20a-team--${variant}`} data-r20a-team={variant} data-new={isNew}>
      {hasShared && (
        <div
          className="r20a-team__scope"
          role="tablist"
          aria-label={t('r20a.scope_label')}
          onKeyDown={handleTabListKey}
        >
          {tab('me', t('r20a.just_me'))}
          {tab('team', t('r20a.team'))}
        </div>
      )}
      {hasShared && scope === 'team' && <TeamPanel onBeforeOpen={onBeforeOpen} />}
      {(!hasShared || scope === 'team') && (
        <Row
          isCompact
          className="r20a-team__new"
          data-r20a-new-group=""
          mark={<Plus aria-hidden="true" />}
          title={t('r20a.new_group')}
          press={{ onClick: create }}
        />
      )}
    </div>
  );
}
