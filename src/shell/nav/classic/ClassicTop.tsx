/*
 * Draws the head of the sidebar, which has two kinds of search. The global one merely looks like a
 * field: it is a button that calls onOpenSearch. The bot filter is a real field, but it stores
 * nothing here; its text comes from the parent, and changes go back through onFilter.
 */
import { Plus, Search } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatShortcut } from '../../device/formatShortcut';
import { LionMark } from '../../kit/LionMark';
import { SearchLine } from '../../kit/SearchLine';
import { ToolButton } from '../../kit/ToolButton';
import { useWorkspace } from '../../screens/useWorkspace';
import { SidebarInbox } from '../sidebar/SidebarInbox';

/** A product name, which is not translated. */
const searchName = 'Tolva Search';

interface BotFilterProps {
  filter: string;
  onFilter: (filter: string) => void;
}

/**
 * The hidden span holds the longer description that aria-describedby refers to by id. The two ids
 * must stay equal, and the id must be unique in the page.
 */
function BotFilter({ filter, onFilter }: BotFilterProps) {
  const { t } = useI18n();
  return (
    <>
      <span className="visually-hidden" id="bot-search-caption">
        {t('Найти бота по имени или роли')}
      </span>
      <SearchLine
        className="bot-search bot-search--bots"
        label={t('Найти бота')}
        placeholder={t('Найти бота…')}
        aria-describedby="bot-search-caption"
        spellCheck={false}
        value={filter}
        onChange={onFilter}
        clearLabel={t('Очистить поиск ботов')}
      />
    </>
  );
}

/**
 * The parameter is the whole props object despite its name, so the text itself is filter.filter.
 * Both properties are passed on to BotFilter by the spread.
 */
export function ClassicTop(filter: BotFilterProps) {
  const { t } = useI18n();
  const { onOpenSearch, onOpenInbox, onCreate } = useWorkspace().callbacks;
  return (
    <div className="bot-sidebar__top">
      <span className="bot-sidebar__brand">
        <LionMark title="Tolva" />
        Tolva
      </span>
      <button
        type="button"
        className="bot-search bot-search--global"
        aria-label={t('Глобальный поиск, Command K')}
        onClick={() => onOpenSearch()}
      >
        <Search size={16} aria-hidden="true" />
        <span>{searchName}</span>
        <kbd>{formatShortcut('⌘K')}</kbd>
      </button>
      <SidebarInbox className="sidebar-circle" onClick={onOpenInbox} />
      <ToolButton
        className="sidebar-circle sidebar-circle--add"
        icon={Plus}
        label={t('Создать ассистента')}
        onClick={onCreate}
      />
      <BotFilter {...filter} />
    </div>
  );
}
