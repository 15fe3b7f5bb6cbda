/*
 * Renders the bar at the top of a room and derives what it shows from the `room` prop on each
 * render. Clicks take three routes: leaving and adding are handed to the parent through callbacks,
 * the member and share buttons change the view through the rooms store, and the concierge button
 * calls the engine and then patches the room in the store. The bar holds no copy of the room, so a
 * patch shows up here once the parent passes the updated room down.
 */
import { ChevronLeft, Handshake, Share2, UserPlus } from 'lucide-react';
import { RoomsApi } from '../../engine/endpoints/rooms';
import type { Room } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { showToast } from '../../shell/kit/ToastHost';
import { Screen } from '../../shell/screens/Screen';
import { roomKindIcon } from './roomKinds';
import { countPeople, findMe, roomAudienceLine, roomHereText, whoIsViewing } from './roomRules';
import { openRoomsView, patchRoom, roomsStore } from './roomsStore';
import { useRoomAction } from './useRoomAction';
import './RoomHeader.css';

/** Opens the access tab and scrolls to the members. */
function showMembers(): void {
  // The tab has to change before the scroll is queued, as the frame callback looks the member list
  // up in the page. If the list is not there, the optional call does nothing.
  roomsStore.set({ tab: 'access' });
  // Scrolls in the next frame, because the list of members has not rendered before.
  requestAnimationFrame(() => document.querySelector('[data-r20a-members]')?.scrollIntoView());
}

interface RoomHeaderProps {
  room: Room;
  onLeave: () => void;
  /**
   * Offered to members without admin rights too, unlike the share button, because they can still
   * add their own bots.
   */
  onAdd: () => void;
}

/** The name of the room, who can read it, and the buttons that add people and bots. */
export function RoomHeader({ room, onLeave, onAdd }: RoomHeaderProps) {
  const { t } = useI18n();
  const { isBusy, run } = useRoomAction();
  // The capital letter matters: JSX would treat a lower-case name as an HTML tag.
  const KindIcon = roomKindIcon(room.kind);
  // An empty text leaves out the whole button that shows who is here.
  const viewersText = roomHereText(whoIsViewing(room.people));
  /** Only the owner sees that the room runs on a server of their own. */
  const isOwnServer = room.runtime === 'byo_vps' && findMe(room.people)?.role === 'owner';
  /**
   * In a group, the line that says who can read the room also contains the room name. Narrow
   * screens show the number of people and bots instead.
   */
  const isGroup = room.kind === 'project_group';
  const addLabel = t('r20a.people_bots');
  // Runs inside `run`, whose `isBusy` disables the button while the request is under way.
  const briefConcierge = () =>
    run(async () => {
      // The engine comes first: if this call rejects, the room is not patched and no success toast
      // appears.
      const acceptedBy = await RoomsApi.briefConcierge(room.id);
      // Setting `requested` turns the button from ghost to secondary. It stays clickable, so the
      // concierge can be briefed again.
      patchRoom(room.id, () => ({ concierge: { requested: true, acceptedBy } }));
      showToast(acceptedBy ? t('r20a.brief_accepted', { name: acceptedBy }) : t('r20a.brief_sent'));
    });
  // The place label has three outcomes: a `cloud` room says so to everyone, a `byo_vps` room says
  // so to its owner, and a `byo_vps` room seen by another member shows no label.
  return (
    <header className="r20a-head">
      <IconButton className="r20a-head__back" label={t('r20a.back')} onClick={onLeave}>
        <ChevronLeft />
      </IconButton>
      <div className="r20a-head__words">
        <h1>
          <KindIcon aria-hidden="true" />
          <span>{room.title}</span>
        </h1>
        <p>
          {(isOwnServer || room.runtime === 'cloud') && (
            <span className="r20a-head__place">
              {t(isOwnServer ? 'r20a.byo_vps' : 'r20a.cloud')} ·{' '}
            </span>
          )}
          <button type="button" title={t('r20a.members')} data-r20a-who="" onClick={showMembers}>
            <span data-is-long={isGroup}>{t(...roomAudienceLine(room, Date.now()))}</span>
            {isGroup && (
              <span className="r20a-head__count">
                {t('👥 {value0} чел. · {value1} ботов', {
                  value0: countPeople(room),
                  value1: room.bots.length,
                })}
              </span>
            )}
          </button>
        </p>
      </div>
      {viewersText && (
        <button
          type="button"
          className="r20a-head__here"
          title={t('r20a.members')}
          data-r20a-here=""
          onClick={showMembers}
        >
          {viewersText}
        </button>
      )}
      <div className="r20a-head__kept">
        <Screen name="BookmarksChip" as="background" />
      </div>
      {room.isAdmin && (
        <Button
          size="sm"
          variant="ghost"
          title={t('r20a.share')}
          data-r20a-share=""
          onClick={() => openRoomsView('share-room', room.id)}
        >
          <Share2 aria-hidden="true" />
          <span>{t('r20a.share')}</span>
        </Button>
      )}
      <Button size="sm" variant="ghost" title={addLabel} data-r20a-add="" onClick={onAdd}>
        <UserPlus aria-hidden="true" />
        <span>{addLabel}</span>
      </Button>
      {room.concierge && (
        <Button
          size="sm"
          variant={room.concierge.requested ? 'secondary' : 'ghost'}
          title={t('r20a.brief_concierge')}
          disabled={isBusy}
          data-r20a-brief=""
          onClick={briefConcierge}
        >
          <Handshake aria-hidden="true" />
          <span>{t('r20a.brief_concierge')}</span>
        </Button>
      )}
    </header>
  );
}
