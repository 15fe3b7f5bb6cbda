/*
 * Draws a collapsible list of saved entries: a toggle button and, while it is open, a spinner, an
 * empty message or one button per entry. It holds no state of its own. The parent owns the open
 * flag, the entries and the running action, and updates them in answer to onToggle and onUse. Any
 * running action disables the toggle and the entry buttons together.
 */
import { ChevronRight } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { CardButton } from './CardFrame';
import './SavedItemList.css';

interface SavedItemListProps {
  name: string;
  emptyText: string;
  /** Null while loading. */
  items: { id: string; name: string }[] | null;
  /**
   * While false, the entries are not rendered at all, even if they are already loaded.
   */
  isOpen: boolean;
  /** The running action. While an item is being sent, this is the item's id. */
  running: string | null;
  onToggle: () => void;
  onUse: (id: string) => void;
  /**
   * Spread last on the toggle button, so a key given here replaces an earlier prop of the same
   * name.
   */
  toggleMark?: Record<string, string>;
  listMark?: Record<string, string>;
  /**
   * Attribute name that is passed to each entry button with the entry's id as its value. With
   * "data-x" and the id "i", the button gets data-x="i".
   */
  itemMark?: string;
}

/** Saved vault entries that the user can give to the bot with one click. */
export function SavedItemList(props: SavedItemListProps) {
  const { name, emptyText, items, isOpen, running, onToggle, onUse } = props;
  const { t } = useI18n();
  return (
    <div className="saved-list">
      <Button
        variant="ghost"
        size="sm"
        className="saved-list__toggle"
        aria-expanded={isOpen}
        disabled={running !== null}
        onClick={onToggle}
        {...props.toggleMark}
      >
        <ChevronRight aria-hidden="true" />
        {name}
      </Button>
      {isOpen && (
        <div className="saved-list__items" {...props.listMark}>
          {!items && <Spinner label={t('Загружаем…')} />}
          {items?.length === 0 && <p>{emptyText}</p>}
          {items?.map((item) => (
            <CardButton
              key={item.id}
              size="sm"
              disabled={running !== null}
              isPressed={running === item.id}
              onClick={() => onUse(item.id)}
              {...(props.itemMark && { [props.itemMark]: item.id })}
            >
              {item.name}
            </CardButton>
          ))}
        </div>
      )}
    </div>
  );
}
