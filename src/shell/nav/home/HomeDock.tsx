import { Blocks, Brain, CalendarClock, Search } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';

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
  const onSearch = hasSearchField ? onOpenSearch : onShowSearchField;
  return (
    <div className="r18-dock" data-r18-dock="">
      {onOpenApps && (
        <button
          type="button"
          className="r18-round"
          data-r18-dock-apps=""
          aria-label={t('Подключить приложения')}
          title={t('Подключить приложения')}
          onClick={() => onOpenApps()}
        >
          <Blocks aria-hidden="true" />
        </button>
      )}
      {onSearch && (
        <button
          type="button"
          className="r18-dock__search"
          data-r18-dock-search=""
          onClick={() => onSearch()}
        >
          <Search aria-hidden="true" />
          {hasSearchField ? t('Искать везде (⌘K)') : t('mv4.search')}
        </button>
      )}
      {onOpenMemory && (
        <button
          type="button"
          className="r18-round"
          data-r18-dock-memory=""
          aria-label={t('Инструменты и память')}
          title={t('mv4.memory_row')}
          onClick={() => onOpenMemory()}
        >
          <Brain aria-hidden="true" />
        </button>
      )}
      {onOpenAutomations && (
        <button
          type="button"
          className="r18-round"
          data-r18-dock-auto=""
          aria-label={t('Автоматизации')}
          title={t('Автоматизации')}
          onClick={() => onOpenAutomations()}
        >
          <CalendarClock aria-hidden="true" />
        </button>
      )}
    </div>
  );
}
