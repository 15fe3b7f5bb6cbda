/*
 * Renders saved entries under a button that folds them in and out. The parent controls everything:
 * it loads the entries, flips isOpen when onToggle fires and starts the work when onUse reports an
 * id. The component only maps these props to one of three bodies: spinner for null, text for an
 * empty array, buttons otherwise.
 */
import { ChevronRight } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { CardButton } from './CardFrame';
import './SavedList.css';

interface SavedListProps {
  name: string;
  emptyText: string;
  /** Null while they load. */
  items: { id: string; name: string }[] | null;
  /**
   * Also sent to assistive technology through aria-expanded on the toggle.
   */
  isOpen: boolean;
  /** What the card is doing; the id of an item while that one is taken. */
  running: string | null;
  onToggle: () => void;
  /**
   * Gets the id of the pressed entry. It cannot fire from a disabled button, so a second entry
   * cannot be pressed while running is set.
   */
  onUse: (id: string) => void;
  toggleMark?: Record<string, string>;
  /**
   * Attributes for the container of the entries, which is in the page only while the list is open.
   */
  listMark?: Record<string, string>;
  itemMark?: string;
}

/** Saved entries that one press hands to the bot. */
export function SavedList(props: SavedListProps) {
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
