import { UserRound, UsersRound } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { Rooms } from '../../screens/neighbours';
import './ScopeSwitch.css';

interface ScopeSwitchProps {
  rooms: Rooms;
  onBeforeOpen?: () => void;
}

/** Whose bots are shown: only the user's own, or those of the team. */
export function ScopeSwitch({ rooms, onBeforeOpen }: ScopeSwitchProps) {
  const { t } = useI18n();
  const state = rooms.useRoomsStore();
  const isTeam = state.available && state.scope === 'team';
  const hasNews = state.available && !isTeam && rooms.hasUnreadRooms(state);

  const showTeam = () => {
    if (!state.available) return;
    if (rooms.hasSharedRooms(state)) return rooms.setRoomsScope('team');
    onBeforeOpen?.();
    rooms.openRoomsView({ view: 'new-group' });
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
        onClick={() => state.available && rooms.setRoomsScope('me')}
      >
        <UserRound aria-hidden="true" />
      </button>
      <button
        type="button"
        role="tab"
        className={isTeam ? 'mv4-seg__btn is-on' : 'mv4-seg__btn'}
        aria-selected={isTeam}
        aria-disabled={!state.available || undefined}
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
