/*
 * Renders two tabs whose selection comes from the shared room store, not from local state. A click
 * changes the scope in the store, and the subscription then renders the new selection. Rooms are
 * loaded once on mount, and until the store reports them as available the personal tab stays
 * selected and clicks have no effect.
 */
import { UserRound, UsersRound } from 'lucide-react';
import { useEffect } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import {
  hasSharedRooms,
  hasUnreadRooms,
  loadRooms,
  openNewGroup,
  roomsStore,
  setRoomsScope,
  useRooms,
} from '../../../sharing/rooms/roomsStore';
import './ScopeSwitch.css';

/** Switches between the user's own bots and those of the team. */
export function ScopeSwitch({ onBeforeOpen }: { onBeforeOpen?: () => void }) {
  const { t } = useI18n();
  const isAvailable = useRooms((state) => state.available);
  // A stored scope of `team` does not count while rooms are unavailable, so the personal tab is
  // shown as selected.
  const isTeam = useRooms((state) => state.available && state.scope === 'team');
  // The dot is left out while the team is already on show.
  const hasNews = useRooms((state) => state.available && !isTeam && hasUnreadRooms(state));

  // The user may have got access to a room meanwhile.
  useEffect(() => void loadRooms(), []);

  const showTeam = () => {
    // The button has `aria-disabled` and not `disabled`, so clicks still arrive here.
    if (!isAvailable) return;
    // Reads the store at the time of the click. Without a shared room there is nothing to switch
    // to, so the click leads to creating a group instead.
    if (hasSharedRooms(roomsStore.get())) return setRoomsScope('team');
    onBeforeOpen?.();
    openNewGroup(true);
  };
  return (
    <div className="mv4-seg" role="tablist" aria-label={t('mv4.scope')} data-mv4-scope="">
      <button
        type="button"
        role="tab"
        className={isTeam ? 'mv4-seg__btn' : 'mv4-seg__btn is-on'}
        aria-selected={!isTeam}
        aria-label={t('mv4.just_me')}
        title={t('mv4.just_me')}
        data-mv4-scope-me=""
        onClick={() => isAvailable && setRoomsScope('me')}
      >
        <UserRound aria-hidden="true" />
      </button>
      <button
        type="button"
        role="tab"
        className={isTeam ? 'mv4-seg__btn is-on' : 'mv4-seg__btn'}
        aria-selected={isTeam}
        aria-disabled={!isAvailable || undefined}
        aria-label={t('mv4.team')}
        title={t('mv4.team')}
        data-mv4-scope-team=""
        onClick={showTeam}
      >
        <UsersRound aria-hidden="true" />
        {hasNews && <span className="mv4-seg__dot" role="img" aria-label={t('r20a.unread_dot')} />}
      </button>
    </div>
  );
}
