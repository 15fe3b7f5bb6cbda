/*
 * Draws the bottom bar of the home sheet in the wide layout, with a search button between round
 * shortcuts. Each button depends on its callback, so a missing callback removes the button instead
 * of disabling it. The search button has two stages: it first reveals the search field in the
 * sheet, and then opens the search everywhere.
 */
import { Blocks, Brain, CalendarClock, Search } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatShortcut } from '../../device/formatShortcut';
import { ToolButton } from '../../kit/ToolButton';

interface HomeDockProps {
  hasSearchField: boolean;
  onShowSearchField: () => void;
  onOpenSearch?: () => void;
  onOpenApps?: () => void;
  onOpenMemory?: () => void;
  onOpenAutomations?: () => void;
}

export function HomeDock({
  hasSearchField,
  onShowSearchField,
  onOpenSearch,
  onOpenApps,
  onOpenMemory,
  onOpenAutomations,
}: HomeDockProps) {
  const { t } = useI18n();
  // While the field is hidden, the button shows it. Once the field is visible, the button calls
  // `onOpenSearch`, and it disappears if that callback is missing. The label below follows the
  // same condition, so both must change together.
  const onSearch = hasSearchField ? onOpenSearch : onShowSearchField;
  return (
    <div className="r18-dock" data-r18-dock="">
      {onOpenApps && (
        <ToolButton
          className="r18-round"
          data-r18-dock-apps=""
          icon={Blocks}
          label={t('Подключить приложения')}
          onClick={onOpenApps}
        />
      )}
      {onSearch && (
        <button
          type="button"
          className="r18-dock__search"
          data-r18-dock-search=""
          onClick={() => onSearch()}
        >
          <Search aria-hidden="true" />
          {hasSearchField ? formatShortcut(t('Искать везде (⌘K)')) : t('mv4.search')}
        </button>
      )}
      {onOpenMemory && (
        <ToolButton
          className="r18-round"
          data-r18-dock-memory=""
          icon={Brain}
          label={t('Инструменты и память')}
          title={t('mv4.memory_row')}
          onClick={onOpenMemory}
        />
      )}
      {onOpenAutomations && (
        <ToolButton
          className="r18-round"
          data-r18-dock-auto=""
          icon={CalendarClock}
          label={t('Автоматизации')}
          onClick={onOpenAutomations}
        />
      )}
    </div>
  );
}
