/*
 * Renders a bar of round buttons around a search field and keeps no state of its own. The query
 * comes from the parent and edits go back to it through a callback, so the parent decides what a
 * search does. The unread count is the one value read here, from the workspace store, and it sets
 * both the label and the badge of the inbox button.
 */
import { Bot, CalendarClock, Inbox } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../kit/CountBadge';
import { SearchLine } from '../../kit/SearchLine';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import '../../kit/roundButtons.css';
import './MobileDock.css';

interface MobileDockProps {
  query: string;
  /**
   * `isComposing` is true while an input method composes a word. The search field must not be
   * replaced then.
   */
  onQuery: (query: string, isComposing: boolean) => void;
  onAllBots: () => void;
  /**
   * Runs on Enter in the search field. It gets no arguments, so the parent has to search with the
   * query it already holds.
   */
  onSearchEverywhere: () => void;
  /**
   * Leaving this out removes the button together with its badge.
   */
  onOpenInbox?: () => void;
  onOpenAutomations?: () => void;
}

/**
 * The bar at the lower edge of a phone, with all bots, the search, the inbox and the automations.
 */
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
  // At 0 the button has its plain label and no badge. At 3 the label receives 3 as `value0`, and
  // the badge is hidden from screen readers so that the number is not read twice.
  const inboxCount = useStore(workspaceStore, (state) => state.inboxCount);
  return (
    <div className="mv4-dock" data-mv4-dock="">
      <ToolButton
        className="mv4-circ is-on"
        data-mv4-dock-all=""
        icon={Bot}
        label={t('mv4.all_bots')}
        onClick={onAllBots}
      />
      <SearchLine
        className="mv4-dock__search"
        dataAttributes={{ 'data-mv4-dock-search': '' }}
        label={t('mv4.search')}
        enterKeyHint="search"
        value={query}
        onChange={onQuery}
        onEnter={onSearchEverywhere}
      />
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
            <CountBadge className="mv4-badge count--over" value={inboxCount} aria-hidden="true" />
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
