import { Plus, Search, X } from 'lucide-react';
import { useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { keysHere } from '../../device/keysHere';
import { BrandMark } from '../../kit/BrandMark';
import { ToolButton } from '../../kit/ToolButton';
import { useWorkspace } from '../../screens/useWorkspace';
import { SidebarInbox } from '../sidebar/SidebarInbox';

/** A name, the same in every language. */
const searchName = 'Tolva Search';

interface BotFilterProps {
  filter: string;
  onFilter: (filter: string) => void;
}

function BotFilter({ filter, onFilter }: BotFilterProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  return (
    <div className="bot-search bot-search--bots">
      <Search size={16} aria-hidden="true" />
      <span className="visually-hidden" id="bot-search-caption">
        {t('Найти бота по имени или роли')}
      </span>
      <input
        ref={field}
        value={filter}
        placeholder={t('Найти бота…')}
        aria-label={t('Найти бота')}
        aria-describedby="bot-search-caption"
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => onFilter(event.target.value)}
      />
      {filter && (
        <button
          type="button"
          className="bot-search__clear"
          aria-label={t('Очистить поиск ботов')}
          title={t('Очистить поиск ботов')}
          onClick={() => {
            onFilter('');
            field.current?.focus();
          }}
        >
          <X size={16} aria-hidden="true" />
        </button>
      )}
    </div>
  );
}

export function ClassicTop(filter: BotFilterProps) {
  const { t } = useI18n();
  const { onOpenSearch, onOpenInbox, onCreate } = useWorkspace().ways;
  return (
    <div className="bot-sidebar__top">
      <span className="bot-sidebar__brand">
        <BrandMark small />
        Tolva
      </span>
      {onOpenSearch && (
        <button
          type="button"
          className="bot-search bot-search--global"
          aria-label={t('Глобальный поиск, Command K')}
          onClick={() => onOpenSearch()}
        >
          <Search size={16} aria-hidden="true" />
          <span>{searchName}</span>
          <kbd>{keysHere('⌘K')}</kbd>
        </button>
      )}
      {onOpenInbox && <SidebarInbox className="sidebar-circle" onClick={onOpenInbox} />}
      {onCreate && (
        <ToolButton
          className="sidebar-circle sidebar-circle--add"
          icon={Plus}
          label={t('Создать ассистента')}
          onClick={onCreate}
        />
      )}
      <BotFilter {...filter} />
    </div>
  );
}
