/*
 * Shows an ellipsis button that toggles a menu of actions. The open state lives here and decides
 * whether `MenuPanel` is mounted; the panel handles placement, keys and focus, and asks to close
 * through `onClose`. A click on an entry calls that close function first and the item's own
 * handler second, so items need not close the menu themselves.
 */
import { Ellipsis } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { MenuEntry, MenuPanel } from './MenuPanel';
import './MoreMenu.css';

type DataAttributes = Record<`data-${string}`, string>;

export interface MoreMenuItem {
  /** Labels must be unique within a menu. */
  label: string;
  onClick: () => void;
  danger?: boolean;
  isDisabled?: boolean;
  /**
   * Becomes `data-r20a-menuitem`. The attribute is left out when this is undefined, because the
   * entry's attribute type accepts strings only.
   */
  testId?: string;
  /**
   * Spread after the test id, so the same key in here wins.
   */
  dataAttributes?: DataAttributes;
  icon?: ReactNode;
  /** The keyboard shortcut, shown at the end of the line. */
  shortcut?: string;
}

interface MoreMenuProps {
  label: string;
  items: MoreMenuItem[];
  testId?: string;
  triggerDataAttributes?: DataAttributes;
  menuDataAttributes?: DataAttributes;
}

export function MoreMenu({
  label,
  items,
  testId,
  triggerDataAttributes,
  menuDataAttributes,
}: MoreMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  // The panel uses this button as its anchor, returns the focus to it on closing, and passes it to
  // the outside-click hook together with itself.
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <div className="r20a-more" data-r20a-more={testId}>
      <button
        ref={trigger}
        type="button"
        className="r20a-iconbtn"
        aria-label={label}
        title={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        {...triggerDataAttributes}
      >
        <Ellipsis />
      </button>
      {isOpen && (
        <MenuPanel
          className="r20a-more__menu"
          label={label}
          trigger={trigger}
          dataAttributes={menuDataAttributes}
          onClose={() => setIsOpen(false)}
        >
          {items.map((item) => (
            <MenuEntry
              key={item.label}
              label={item.label}
              icon={item.icon}
              end={item.shortcut && <kbd>{item.shortcut}</kbd>}
              className={item.danger ? 'is-danger' : ''}
              isDisabled={item.isDisabled}
              dataAttributes={{
                ...(item.testId !== undefined && { 'data-r20a-menuitem': item.testId }),
                ...item.dataAttributes,
              }}
              onClick={item.onClick}
            />
          ))}
        </MenuPanel>
      )}
    </div>
  );
}
