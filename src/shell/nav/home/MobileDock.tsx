import { CalendarClock, Inbox, LayoutGrid, Search, X } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import './MobileDock.css';

interface MobileDockProps {
  query: string;
  /** A word that is still being composed must keep its field. */
  onQuery: (query: string, isComposing: boolean) => void;
  onAllBots: () => void;
  onSearchEverywhere: () => void;
  onOpenInbox?: () => void;
  onOpenAutomations?: () => void;
}

/** What the thumb reaches: all bots, the search, the inbox and the automations. */
export function MobileDock({
  query,
  onQuery,
  onAllBots,
  onSearchEverywhere,
  onOpenInbox,
  onOpenAutomations,
}: MobileDockProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  return (
    <div className="mv4-dock" data-mv4-dock="">
      <ToolButton
        className="mv4-circ is-on"
        data-mv4-dock-all=""
        icon={LayoutGrid}
        label={t('mv4.all_bots')}
        onClick={onAllBots}
      />
      <div className="mv4-dock__search" data-mv4-dock-search="">
        <Search aria-hidden="true" />
        <input
          type="text"
          value={query}
          placeholder={t('mv4.search')}
          aria-label={t('mv4.search')}
          enterKeyHint="search"
          autoComplete="off"
          onChange={(event) => {
            const { isComposing } = event.nativeEvent as InputEvent;
            onQuery(event.target.value, isComposing === true);
          }}
          onKeyDown={(event) => {
            const isEnter = event.key === 'Enter' && !event.nativeEvent.isComposing;
            if (!isEnter || query.trim() === '') return;
            // Else the key would press the button that opened this sheet, which gets the focus back.
            event.preventDefault();
            onSearchEverywhere();
          }}
        />
        {query !== '' && (
          <button type="button" aria-label={t('Очистить')} onClick={() => onQuery('', false)}>
            <X aria-hidden="true" />
          </button>
        )}
      </div>
      {onOpenInbox && (
        <ToolButton
          className="mv4-circ"
          data-mv4-dock-inbox=""
          icon={Inbox}
          label={inboxCount > 0 ? t('mv4.inbox_unread', { value0: inboxCount }) : t('mv4.inbox')}
          title={t('mv4.inbox')}
          onClick={onOpenInbox}
        >
          {inboxCount > 0 && (
            <span className="mv4-badge" aria-hidden="true">
              {inboxCount > 99 ? '99+' : inboxCount}
            </span>
          )}
        </ToolButton>
      )}
      {onOpenAutomations && (
        <ToolButton
          className="mv4-circ"
          data-mv4-dock-auto=""
          icon={CalendarClock}
          label={t('mv4.automations')}
          onClick={onOpenAutomations}
        />
      )}
    </div>
  );
}
